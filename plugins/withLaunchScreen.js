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
 * Makes the Android app start with a plain background, like iOS. Without this plugin, the template shows a
 * placeholder, and in the dark theme the window stays grey until JavaScript has drawn the first screen.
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
