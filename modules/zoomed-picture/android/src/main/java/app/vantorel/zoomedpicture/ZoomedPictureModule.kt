package app.vantorel.zoomedpicture

import android.graphics.Bitmap
import android.graphics.BitmapFactory
import android.graphics.BitmapRegionDecoder
import android.graphics.Canvas
import android.graphics.Color
import android.graphics.Matrix
import android.graphics.Paint
import android.graphics.Rect
import android.graphics.RectF
import android.net.Uri
import android.util.Base64
import androidx.exifinterface.media.ExifInterface
import com.facebook.common.memory.PooledByteBufferInputStream
import com.facebook.datasource.DataSources
import com.facebook.drawee.backends.pipeline.Fresco
import com.facebook.imagepipeline.request.ImageRequestBuilder
import expo.modules.kotlin.modules.Module
import expo.modules.kotlin.modules.ModuleDefinition
import java.io.ByteArrayOutputStream

private const val JPEG_QUALITY = 95

/** Draws what a view shows of a zoomed picture. Only the visible part is decoded, however large the picture is. */
class ZoomedPictureModule : Module() {
  override fun definition() = ModuleDefinition {
    Name("ZoomedPicture")

    // The view has fitted the picture into its middle, then enlarged it by `scale`, and then moved it by `x` and
    // `y`. All lengths are in pixels of the screen.
    AsyncFunction("draw") {
      uri: String, width: Int, height: Int, scale: Float, x: Float, y: Float, background: String ->

      val file = read(uri)
      @Suppress("DEPRECATION") // The newer function needs Android 12.
      val decoder = checkNotNull(BitmapRegionDecoder.newInstance(file, 0, file.size, false))
      val picture = RectF(0f, 0f, decoder.width.toFloat(), decoder.height.toFloat())
      // A photo may be stored on its side. The file then says how to turn it.
      val exif = ExifInterface(file.inputStream())
      val toView = Matrix()
      toView.setTranslate(-picture.centerX(), -picture.centerY())
      if (exif.isFlipped) toView.postScale(-1f, 1f)
      toView.postRotate(exif.rotationDegrees.toFloat())
      toView.mapRect(picture)
      val zoom = scale * minOf(width / picture.width(), height / picture.height())
      toView.postScale(zoom, zoom)
      toView.postTranslate(width / 2f + x, height / 2f + y)

      val visible = RectF(0f, 0f, width.toFloat(), height.toFloat())
      Matrix().also { toView.invert(it) }.mapRect(visible)
      val part = Rect().also { visible.roundOut(it) }
      part.intersect(0, 0, decoder.width, decoder.height)
      val options = BitmapFactory.Options().apply { inSampleSize = maxOf(1, (1 / zoom).toInt()) }
      val pixels = checkNotNull(decoder.decodeRegion(part, options))
      decoder.recycle()

      val drawing = Bitmap.createBitmap(width, height, Bitmap.Config.ARGB_8888)
      Canvas(drawing).apply {
        drawColor(Color.parseColor(background))
        concat(toView)
        drawBitmap(pixels, null, part, Paint(Paint.FILTER_BITMAP_FLAG))
      }
      pixels.recycle()
      val jpeg = ByteArrayOutputStream()
      drawing.compress(Bitmap.CompressFormat.JPEG, JPEG_QUALITY, jpeg)
      drawing.recycle()
      mapOf(
        "uri" to "data:image/jpeg;base64," + Base64.encodeToString(jpeg.toByteArray(), Base64.NO_WRAP),
        "pictureSize" to mapOf("width" to picture.width(), "height" to picture.height())
      )
    }.runOnQueue(appContext.backgroundCoroutineScope)
  }

  /** Uses React Native's image loader, which has kept a copy of a picture from the network. */
  private fun read(uri: String): ByteArray {
    if (uri.startsWith("data:")) return Base64.decode(uri.substringAfter(','), Base64.DEFAULT)
    val request = ImageRequestBuilder.newBuilderWithSource(Uri.parse(uri)).build()
    val source = Fresco.getImagePipeline().fetchEncodedImage(request, null)
    try {
      return checkNotNull(DataSources.waitForFinalResult(source)).use {
        PooledByteBufferInputStream(it.get()).readBytes()
      }
    } finally {
      source.close()
    }
  }
}
