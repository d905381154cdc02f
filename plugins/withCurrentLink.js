const {
  CodeGenerator: { mergeContents },
  withMainActivity,
} = require('expo/config-plugins');

const DROP_OLD_INTENT = `\
    // An activity that Android brings back still has the link or notification that once started it.
    val isFromHistory = intent.flags and Intent.FLAG_ACTIVITY_LAUNCHED_FROM_HISTORY != 0
    if (savedInstanceState != null || isFromHistory) setIntent(Intent(Intent.ACTION_MAIN))`;

const TAKE_NEW_INTENT = `\
  private var wasShown = false

  override fun onResume() {
    super.onResume()
    wasShown = true
  }

  override fun onNewIntent(intent: Intent) {
    // What brings the activity back comes before the app is loaded. JavaScript asks for it later.
    if (!wasShown) {
      setIntent(intent)
      ExpoNotificationLifecycleListener().onCreate(this, null)
    }
    super.onNewIntent(intent)
  }
`;

const IMPORTS = `\
import android.content.Intent
import expo.modules.notifications.service.delegates.ExpoNotificationLifecycleListener`;

/**
 * Android ends apps in the background. When the person returns to this one, it must not open the link or
 * notification of last time again, but the one that they have just pressed.
 */
module.exports = function withCurrentLink(config) {
  return withMainActivity(config, (activity) => {
    const insert = (tag, newSrc, anchor, offset) => {
      const src = activity.modResults.contents;
      const merged = mergeContents({ tag, src, newSrc, anchor, offset, comment: '//' });
      activity.modResults.contents = merged.contents;
    };
    insert('link-imports', IMPORTS, /^import android\.os\.Build$/, 0);
    insert('new-link', TAKE_NEW_INTENT, /override fun onCreate\(/, 0);
    insert('old-link', DROP_OLD_INTENT, /override fun onCreate\(/, 1);
    return activity;
  });
};
