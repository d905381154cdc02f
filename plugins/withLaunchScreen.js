const {
  AndroidConfig: { Colors, Styles },
  withAndroidColors,
  withAndroidColorsNight,
  withAndroidStyles,
} = require('expo/config-plugins');

const GROUND = 'splashscreen_background';

const paint = (value) => (colors) => {
  colors.modResults = Colors.assignColorValue(colors.modResults, { name: GROUND, value });
  return colors;
};

/**
 * Android starts on a plain ground, as iOS does. The template stretches a placeholder over it, and leaves
 * the window grey at night until JavaScript has drawn the first screen.
 */
module.exports = function withLaunchScreen(config, { light, dark }) {
  const painted = withAndroidColorsNight(withAndroidColors(config, paint(light)), paint(dark));
  return withAndroidStyles(painted, (styles) => {
    for (const theme of ['Theme.App.SplashScreen', 'AppTheme']) {
      styles.modResults = Styles.assignStylesValue(styles.modResults, {
        add: true,
        parent: { name: theme },
        name: 'android:windowBackground',
        value: `@color/${GROUND}`,
      });
    }
    return styles;
  });
};
