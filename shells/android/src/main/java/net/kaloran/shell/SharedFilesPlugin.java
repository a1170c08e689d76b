package net.kaloran.shell;

import android.net.Uri;
import android.util.Base64;
import com.getcapacitor.Plugin;
import com.getcapacitor.PluginCall;
import com.getcapacitor.PluginMethod;
import com.getcapacitor.annotation.CapacitorPlugin;
import java.io.File;
import java.io.FileOutputStream;

/** Other apps cannot read the page's own files: what is shared lies in the cache, until the system clears it. */
@CapacitorPlugin(name = "net.kaloran.app/share")
public class SharedFilesPlugin extends Plugin {

    @PluginMethod
    public void lendFile(PluginCall call) {
        File folder = new File(getContext().getCacheDir(), "shared");
        folder.mkdirs();
        // Without the folders that a name may bring.
        File file = new File(folder, new File(call.getString("name", "")).getName());
        try (FileOutputStream written = new FileOutputStream(file)) {
            written.write(Base64.decode(call.getString("base64", ""), Base64.DEFAULT));
            Answer.give(call, Uri.fromFile(file).toString());
        } catch (Exception error) {
            Answer.fail(call, error);
        }
    }
}
