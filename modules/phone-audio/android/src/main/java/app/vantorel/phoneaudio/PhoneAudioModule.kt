package app.vantorel.phoneaudio

import android.content.Context
import android.media.AudioDeviceCallback
import android.media.AudioDeviceInfo
import android.media.AudioFocusRequest
import android.media.AudioManager
import android.os.Build
import expo.modules.kotlin.functions.Coroutine
import expo.modules.kotlin.modules.Module
import expo.modules.kotlin.modules.ModuleDefinition
import kotlinx.coroutines.delay
import kotlinx.coroutines.launch
import kotlinx.coroutines.sync.Mutex
import kotlinx.coroutines.sync.withLock

private const val LINK_CHECKS = 20
private const val LINK_CHECK_MS = 100L

/** What carries the sound of a conversation. */
private enum class Carrier(vararg val devices: Int) {
  /** Whatever carries music: the loudspeaker, or a headset. The volume keys work as ever. */
  MEDIA,
  /** The phone's own choice for a call: its earpiece, or a headset on a wire. */
  CALL,
  BLUETOOTH(AudioDeviceInfo.TYPE_BLUETOOTH_SCO, AudioDeviceInfo.TYPE_BLE_HEADSET),
  LOUDSPEAKER(AudioDeviceInfo.TYPE_BUILTIN_SPEAKER)
}

private val HEADSETS = Carrier.BLUETOOTH.devices.toSet() + setOf(
  AudioDeviceInfo.TYPE_BLUETOOTH_A2DP,
  AudioDeviceInfo.TYPE_WIRED_HEADSET,
  AudioDeviceInfo.TYPE_WIRED_HEADPHONES,
  AudioDeviceInfo.TYPE_USB_HEADSET
)

/** The audio focus, and the way of a conversation's sound: Android leaves both to each app. */
class PhoneAudioModule : Module() {
  private val audioManager by lazy {
    appContext.reactContext?.getSystemService(Context.AUDIO_SERVICE) as AudioManager
  }

  private val focusListener = AudioManager.OnAudioFocusChangeListener { change ->
    when (change) {
      AudioManager.AUDIOFOCUS_GAIN -> sendEvent("focus", mapOf("focus" to "held"))
      AudioManager.AUDIOFOCUS_LOSS_TRANSIENT -> sendEvent("focus", mapOf("focus" to "lent"))
      AudioManager.AUDIOFOCUS_LOSS -> sendEvent("focus", mapOf("focus" to "lost"))
    }
  }

  private val deviceCallback = object : AudioDeviceCallback() {
    override fun onAudioDevicesAdded(added: Array<out AudioDeviceInfo>?) = follow()
    override fun onAudioDevicesRemoved(removed: Array<out AudioDeviceInfo>?) = follow()
    private fun follow() {
      appContext.mainQueue.launch { chooseCarrier() }
    }
  }

  private val turns = Mutex()
  private var route: String? = null
  private var carrier = Carrier.MEDIA

  override fun definition() = ModuleDefinition {
    Name("PhoneAudio")

    Events("focus", "carrier")

    // "held"; "lent" to an app that will give it back, such as a phone call; or "lost".
    Function("requestFocus") { mayDuck: Boolean ->
      when (requestFocus(mayDuck)) {
        AudioManager.AUDIOFOCUS_REQUEST_GRANTED -> "held"
        AudioManager.AUDIOFOCUS_REQUEST_DELAYED -> "lent"
        else -> "lost"
      }
    }

    Function("abandonFocus") {
      abandonFocus()
    }

    // "system" or "speaker" for a conversation, null when there is none. Ends when the sound goes there.
    AsyncFunction("setRoute") Coroutine { next: String? ->
      if (route == null && next != null) audioManager.registerAudioDeviceCallback(deviceCallback, null)
      if (route != null && next == null) audioManager.unregisterAudioDeviceCallback(deviceCallback)
      route = next
      chooseCarrier()
    }

    OnDestroy {
      audioManager.unregisterAudioDeviceCallback(deviceCallback)
      changeTo(Carrier.MEDIA)
      abandonFocus()
    }
  }

  private fun requestFocus(mayDuck: Boolean): Int {
    val gain =
      if (mayDuck) AudioManager.AUDIOFOCUS_GAIN_TRANSIENT_MAY_DUCK else AudioManager.AUDIOFOCUS_GAIN_TRANSIENT
    if (Build.VERSION.SDK_INT < Build.VERSION_CODES.O) {
      @Suppress("DEPRECATION")
      return audioManager.requestAudioFocus(focusListener, AudioManager.STREAM_MUSIC, gain)
    }
    val request = AudioFocusRequest.Builder(gain)
      .setAcceptsDelayedFocusGain(true)
      .setOnAudioFocusChangeListener(focusListener)
      .build()
    return audioManager.requestAudioFocus(request)
  }

  @Suppress("DEPRECATION")
  private fun abandonFocus() {
    audioManager.abandonAudioFocus(focusListener)
  }

  private suspend fun chooseCarrier() = turns.withLock {
    val next = carrierFor(route)
    if (next == carrier) return@withLock
    changeTo(next)
    // A headset's link takes a second. Until then the sound would go on as before.
    if (next == Carrier.BLUETOOTH) {
      repeat(LINK_CHECKS) { if (!isLinked()) delay(LINK_CHECK_MS) }
    }
    sendEvent("carrier")
  }

  private fun carrierFor(route: String?): Carrier {
    val outputs = audioManager.getDevices(AudioManager.GET_DEVICES_OUTPUTS).map { it.type }
    return when {
      route == "system" && outputs.any { it in Carrier.BLUETOOTH.devices } -> Carrier.BLUETOOTH
      route == "system" -> Carrier.CALL
      route == "speaker" && outputs.any { it in HEADSETS } -> Carrier.LOUDSPEAKER
      else -> Carrier.MEDIA
    }
  }

  private fun changeTo(next: Carrier) {
    if (next == carrier) return
    carrier = next
    audioManager.mode =
      if (next == Carrier.MEDIA) AudioManager.MODE_NORMAL else AudioManager.MODE_IN_COMMUNICATION
    if (Build.VERSION.SDK_INT >= Build.VERSION_CODES.S) {
      val device = audioManager.availableCommunicationDevices.find { it.type in next.devices }
      if (device != null) audioManager.setCommunicationDevice(device) else audioManager.clearCommunicationDevice()
    } else {
      changeOnOlderPhones(next)
    }
  }

  @Suppress("DEPRECATION")
  private fun changeOnOlderPhones(next: Carrier) {
    audioManager.isSpeakerphoneOn = next == Carrier.LOUDSPEAKER
    audioManager.isBluetoothScoOn = next == Carrier.BLUETOOTH
    if (next == Carrier.BLUETOOTH) audioManager.startBluetoothSco() else audioManager.stopBluetoothSco()
  }

  @Suppress("DEPRECATION")
  private fun isLinked(): Boolean =
    if (Build.VERSION.SDK_INT >= Build.VERSION_CODES.S) {
      audioManager.communicationDevice?.type in Carrier.BLUETOOTH.devices.toList()
    } else {
      audioManager.isBluetoothScoOn
    }
}
