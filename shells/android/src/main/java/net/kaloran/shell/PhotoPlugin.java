package net.kaloran.shell;

import android.content.Intent;
import android.graphics.Bitmap;
import android.graphics.BitmapFactory;
import android.graphics.ImageDecoder;
import android.net.Uri;
import android.os.Build;
import android.provider.Settings;
import android.util.Base64;
import android.util.Size;
import com.getcapacitor.JSObject;
import com.getcapacitor.Plugin;
import com.getcapacitor.PluginCall;
import com.getcapacitor.PluginMethod;
import com.getcapacitor.annotation.CapacitorPlugin;
import java.io.ByteArrayOutputStream;
import java.io.IOException;
import java.nio.ByteBuffer;

/** Photos in formats that the web view lacks. */
@CapacitorPlugin(name = "net.kaloran.app/photo_image_codec")
public class PhotoPlugin extends Plugin {

    /** The system's own camera app takes the photos: nobody has to allow this one anything. */
    @PluginMethod
    public void checkCamera(PluginCall call) {
        call.resolve();
    }

    @PluginMethod
    public void openSettings(PluginCall call) {
        Uri app = Uri.fromParts("package", getContext().getPackageName(), null);
        Answer.open(this, call, new Intent(Settings.ACTION_APPLICATION_DETAILS_SETTINGS, app));
    }

    @PluginMethod
    public void inspect(PluginCall call) {
        byte[] photo = photoIn(call);
        BitmapFactory.Options found = new BitmapFactory.Options();
        found.inJustDecodeBounds = true;
        BitmapFactory.decodeByteArray(photo, 0, photo.length, found);
        String type = String.valueOf(found.outMimeType);
        boolean isHeic = type.equals("image/heif") || type.equals("image/heic");
        Answer.give(
            call,
            new JSObject()
                .put("format", isHeic ? "HEIC" : type.replace("image/", "").toUpperCase())
                .put("width", found.outWidth)
                .put("height", found.outHeight)
        );
    }

    @PluginMethod
    public void decode(PluginCall call) {
        if (Build.VERSION.SDK_INT < Build.VERSION_CODES.P) {
            call.unavailable("Android knows these photos from version 9 on");
            return;
        }
        try {
            Bitmap upright = uprightPhoto(photoIn(call), call.getInt("maximumLongEdge", 2048));
            ByteArrayOutputStream jpeg = new ByteArrayOutputStream();
            upright.compress(Bitmap.CompressFormat.JPEG, 90, jpeg);
            Answer.give(
                call,
                new JSObject()
                    .put("base64", Base64.encodeToString(jpeg.toByteArray(), Base64.NO_WRAP))
                    .put("width", upright.getWidth())
                    .put("height", upright.getHeight())
                    .put("orientationNormalized", true)
            );
        } catch (Exception error) {
            Answer.fail(call, error);
        }
    }

    private static byte[] photoIn(PluginCall call) {
        return Base64.decode(call.getString("base64", ""), Base64.DEFAULT);
    }

    /** The decoder turns a photo as the camera was held. */
    private static Bitmap uprightPhoto(byte[] photo, int longestEdge) throws IOException {
        return ImageDecoder.decodeBitmap(ImageDecoder.createSource(ByteBuffer.wrap(photo)), (decoder, info, source) -> {
            Size size = info.getSize();
            double scale = Math.min(1, (double) longestEdge / Math.max(size.getWidth(), size.getHeight()));
            decoder.setAllocator(ImageDecoder.ALLOCATOR_SOFTWARE);
            decoder.setTargetSize(
                Math.max(1, (int) Math.round(size.getWidth() * scale)),
                Math.max(1, (int) Math.round(size.getHeight() * scale))
            );
        });
    }
}
