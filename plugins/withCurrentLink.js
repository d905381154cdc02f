const { withMainActivity } = require('expo/config-plugins');
const insertCode = require('./insertCode');

const ON_CREATE = `\
    // An activity that Android brings back still has the old link or notification, which must not open again.
    val isFromHistory = intent.flags and Intent.FLAG_ACTIVITY_LAUNCHED_FROM_HISTORY != 0
    if (savedInstanceState != null || isFromHistory) forgetIntent()
    // JavaScript reads the link whenever it starts. A restart for an update must not open it again.
    reactHost?.addBeforeDestroyListener(forgetIntent)`;

const MEMBERS = `\
  private val forgetIntent: () -> Unit = { setIntent(Intent(Intent.ACTION_MAIN)) }
  private var wasShown = false

  override fun onResume() {
    super.onResume()
    wasShown = true
  }

  override fun onNewIntent(intent: Intent) {
    // JavaScript isn't listening yet, so the link or notification is stored until it asks.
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
 * Android may end an app in the background. When the person returns, the app must not open its last
 * link or notification again, but only one that was just pressed. A restart for an update must not open
 * the old link either.
 */
module.exports = function withCurrentLink(config) {
  return withMainActivity(config, (activity) => {
    insertCode(activity, 'link-imports', IMPORTS, /^import android\.os\.Build$/);
    insertCode(activity, 'new-link', MEMBERS, /override fun onCreate\(/);
    insertCode(activity, 'old-link', ON_CREATE, /override fun onCreate\(/, 1);
    return activity;
  });
};
