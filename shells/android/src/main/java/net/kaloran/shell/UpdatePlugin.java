package net.kaloran.shell;

import android.content.Intent;
import android.content.pm.PackageInfo;
import android.content.pm.PackageManager;
import android.content.pm.Signature;
import android.net.Uri;
import android.os.Build;
import android.provider.Settings;
import android.util.Base64;
import androidx.core.content.FileProvider;
import com.getcapacitor.JSArray;
import com.getcapacitor.JSObject;
import com.getcapacitor.Plugin;
import com.getcapacitor.PluginCall;
import com.getcapacitor.PluginMethod;
import com.getcapacitor.annotation.CapacitorPlugin;
import java.io.File;
import java.io.RandomAccessFile;
import java.security.MessageDigest;
import java.util.Arrays;

/** Which build this is, and updates that the page has fetched from the website. */
@CapacitorPlugin(name = "net.kaloran.app/update")
public class UpdatePlugin extends Plugin {

    @PluginMethod
    public void getDistributionInfo(PluginCall call) {
        try {
            Installation installation = new Installation(getContext());
            Answer.give(
                call,
                new JSObject()
                    .put("channel", installation.channel())
                    .put("versionCode", Installation.versionCode(installation.app))
                    .put("versionName", installation.app.versionName)
                    .put("installerPackageName", installation.installer)
                    .put("initiatingPackageName", installation.initiator)
                    .put("supportedAbis", new JSArray(Arrays.asList(Build.SUPPORTED_ABIS)))
            );
        } catch (Exception error) {
            Answer.fail(call, error);
        }
    }

    /** The page's own files are out of the installer's reach, so it hands the package over piece by piece. */
    @PluginMethod
    public void receiveApk(PluginCall call) {
        try (RandomAccessFile file = new RandomAccessFile(received(), "rw")) {
            int at = call.getInt("at", 0);
            file.setLength(at);
            file.seek(at);
            file.write(Base64.decode(call.getString("base64", ""), Base64.DEFAULT));
            call.resolve();
        } catch (Exception error) {
            Answer.fail(call, error);
        }
    }

    @PluginMethod
    @SuppressWarnings("deprecation")
    public void validateApk(PluginCall call) {
        try {
            boolean isNew = Build.VERSION.SDK_INT >= Build.VERSION_CODES.P;
            // Android 9 and 10 read a file's signers only for the older wish.
            int wish = PackageManager.GET_SIGNATURES | (isNew ? PackageManager.GET_SIGNING_CERTIFICATES : 0);
            PackageInfo found = getContext().getPackageManager().getPackageArchiveInfo(received().getPath(), wish);
            if (found == null || !getContext().getPackageName().equals(found.packageName)) {
                Answer.give(call, new JSObject().put("valid", false).put("code", found == null ? "UNREADABLE" : "OTHER_APP"));
                return;
            }
            Signature[] signers = isNew ? found.signingInfo.getApkContentsSigners() : found.signatures;
            Answer.give(
                call,
                new JSObject()
                    .put("valid", true)
                    .put("versionCode", Installation.versionCode(found))
                    .put("versionName", found.versionName)
                    .put("signingCertSha256", fingerprints(signers))
            );
        } catch (Exception error) {
            Answer.fail(call, error);
        }
    }

    @PluginMethod
    public void canRequestPackageInstalls(PluginCall call) {
        boolean isAsked = Build.VERSION.SDK_INT >= Build.VERSION_CODES.O;
        Answer.give(call, !isAsked || getContext().getPackageManager().canRequestPackageInstalls());
    }

    @PluginMethod
    public void openUnknownSourcesSettings(PluginCall call) {
        Uri app = Uri.parse("package:" + getContext().getPackageName());
        Answer.open(this, call, new Intent(Settings.ACTION_MANAGE_UNKNOWN_APP_SOURCES, app));
    }

    /** The system itself refuses what another key has signed. */
    @PluginMethod
    public void installApk(PluginCall call) {
        try {
            String files = getContext().getPackageName() + ".fileprovider";
            Uri address = FileProvider.getUriForFile(getContext(), files, received());
            Intent install = new Intent(Intent.ACTION_VIEW)
                .setDataAndType(address, "application/vnd.android.package-archive")
                .addFlags(Intent.FLAG_GRANT_READ_URI_PERMISSION);
            getActivity().startActivity(install);
            call.resolve();
        } catch (Exception error) {
            Answer.fail(call, error);
        }
    }

    private File received() {
        return new File(getContext().getCacheDir(), "update.apk");
    }

    private static String fingerprints(Signature[] signers) throws Exception {
        StringBuilder text = new StringBuilder();
        for (Signature signer : signers) {
            if (text.length() > 0) text.append(',');
            for (byte part : MessageDigest.getInstance("SHA-256").digest(signer.toByteArray())) {
                text.append(String.format("%02X", part));
            }
        }
        return text.toString();
    }
}
