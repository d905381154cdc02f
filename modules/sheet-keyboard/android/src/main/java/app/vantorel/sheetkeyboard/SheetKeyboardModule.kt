package app.vantorel.sheetkeyboard

import android.view.View
import android.view.Window
import androidx.core.view.ViewCompat
import androidx.core.view.WindowInsetsCompat
import com.facebook.react.bridge.ReactContext
import com.facebook.react.interfaces.ExtraWindowEventListener
import expo.modules.kotlin.modules.Module
import expo.modules.kotlin.modules.ModuleDefinition

/**
 * Makes each sheet and dialog end above the keyboard. On Android they have their own windows. The
 * system doesn't make these windows smaller, and React Native reports only the keyboard above the main
 * window.
 */
class SheetKeyboardModule : Module(), ExtraWindowEventListener {
  private val reactContext
    get() = appContext.reactContext as? ReactContext

  override fun definition() = ModuleDefinition {
    Name("SheetKeyboard")

    OnCreate {
      reactContext?.addExtraWindowEventListener(this@SheetKeyboardModule)
    }

    OnDestroy {
      reactContext?.removeExtraWindowEventListener(this@SheetKeyboardModule)
    }
  }

  override fun onExtraWindowCreate(window: Window) {
    val content = window.findViewById<View>(android.R.id.content)
    ViewCompat.setOnApplyWindowInsetsListener(content) { view, insets ->
      view.setPadding(0, 0, 0, insets.getInsets(WindowInsetsCompat.Type.ime()).bottom)
      insets
    }
    // The keyboard may already be open, if a field is focused from the start.
    ViewCompat.requestApplyInsets(content)
  }

  override fun onExtraWindowDestroy(window: Window) {}
}
