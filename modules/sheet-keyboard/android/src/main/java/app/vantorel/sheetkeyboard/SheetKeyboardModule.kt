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
 * Lets each sheet and dialog end above the keyboard. On Android they are windows of their own, which the
 * system leaves as high as the screen, and React Native tells only of the keyboard over the main window.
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
    // The keyboard may have come already, for a field that has the focus from the start.
    ViewCompat.requestApplyInsets(content)
  }

  override fun onExtraWindowDestroy(window: Window) {}
}
