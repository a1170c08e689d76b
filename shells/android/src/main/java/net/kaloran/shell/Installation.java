package net.kaloran.shell;

import android.content.Context;
import android.content.pm.ApplicationInfo;
import android.content.pm.PackageInfo;
import android.content.pm.PackageManager;
import android.os.Build;
import java.util.Arrays;

/** How this app came onto the device. */
final class Installation {

    final PackageInfo app;
    final String installer;
    final String initiator;
    final boolean isDevelopment;

    Installation(Context context) throws PackageManager.NameNotFoundException {
        PackageManager packages = context.getPackageManager();
        String name = context.getPackageName();
        app = packages.getPackageInfo(name, PackageManager.GET_PERMISSIONS);
        if (Build.VERSION.SDK_INT >= Build.VERSION_CODES.R) {
            installer = packages.getInstallSourceInfo(name).getInstallingPackageName();
            initiator = packages.getInstallSourceInfo(name).getInitiatingPackageName();
        } else {
            installer = packages.getInstallerPackageName(name);
            initiator = null;
        }
        isDevelopment = (context.getApplicationInfo().flags & ApplicationInfo.FLAG_DEBUGGABLE) != 0;
    }

    String channel() {
        if (isDevelopment) return "INTERNAL";
        if ("com.android.vending".equals(installer)) return "GOOGLE_PLAY";
        // Only the website's build may install its own updates.
        return mayInstall() ? "WEBSITE" : "INTERNAL";
    }

    private boolean mayInstall() {
        String[] wishes = app.requestedPermissions;
        return wishes != null && Arrays.asList(wishes).contains("android.permission.REQUEST_INSTALL_PACKAGES");
    }

    @SuppressWarnings("deprecation")
    static long versionCode(PackageInfo app) {
        return Build.VERSION.SDK_INT >= Build.VERSION_CODES.P ? app.getLongVersionCode() : app.versionCode;
    }
}
