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

/** Android starts on a plain ground, as iOS does. The template stretches a placeholder over it. */
module.exports = function withLaunchScreen(config, { light, dark }) {
  const painted = withAndroidColorsNight(withAndroidColors(config, paint(light)), paint(dark));
  return withAndroidStyles(painted, (styles) => {
    styles.modResults = Styles.assignStylesValue(styles.modResults, {
      add: true,
      parent: { name: 'Theme.App.SplashScreen', parent: 'AppTheme' },
      name: 'android:windowBackground',
      value: `@color/${GROUND}`,
    });
    return styles;
  });
};
