const {
  CodeGenerator: { mergeContents },
  withMainActivity,
} = require('expo/config-plugins');

const ON_CREATE = `\
    // An activity that Android brings back still has the link or notification that once started it.
    val isFromHistory = intent.flags and Intent.FLAG_ACTIVITY_LAUNCHED_FROM_HISTORY != 0
    if (savedInstanceState != null || isFromHistory) forgetIntent()
    // JavaScript asks for the link at each of its starts, so also after an update.
    reactHost?.addBeforeDestroyListener(forgetIntent)`;

const MEMBERS = `\
  private val forgetIntent: () -> Unit = { setIntent(Intent(Intent.ACTION_MAIN)) }
  private var wasShown = false

  override fun onResume() {
    super.onResume()
    wasShown = true
  }

  override fun onNewIntent(intent: Intent) {
    // The link or notification that brings the activity back comes before JavaScript can hear of it.
    if (!wasShown) {
      setIntent(intent)
      ExpoNotificationLifecycleListener().onCreate(this, null)
    }
    super.onNewIntent(intent)
  }

  override fun onDestroy() {
    reactHost?.removeBeforeDestroyListener(forgetIntent)
    super.onDestroy()
  }
`;

const IMPORTS = `\
import android.content.Intent
import expo.modules.notifications.service.delegates.ExpoNotificationLifecycleListener`;

/**
 * Android ends apps in the background. When the person returns to this one, it must not open the link or
 * notification of last time again, but the one that they have just pressed. Nor may a restart for an update
 * open the old link.
 */
module.exports = function withCurrentLink(config) {
  return withMainActivity(config, (activity) => {
    const insert = (tag, newSrc, anchor, offset) => {
      const src = activity.modResults.contents;
      const merged = mergeContents({ tag, src, newSrc, anchor, offset, comment: '//' });
      activity.modResults.contents = merged.contents;
    };
    insert('link-imports', IMPORTS, /^import android\.os\.Build$/, 0);
    insert('new-link', MEMBERS, /override fun onCreate\(/, 0);
    insert('old-link', ON_CREATE, /override fun onCreate\(/, 1);
    return activity;
  });
};
