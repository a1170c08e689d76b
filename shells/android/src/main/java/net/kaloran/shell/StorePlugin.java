package net.kaloran.shell;

import android.app.Activity;
import android.content.Intent;
import android.net.Uri;
import com.getcapacitor.JSObject;
import com.getcapacitor.Plugin;
import com.getcapacitor.PluginCall;
import com.getcapacitor.PluginMethod;
import com.getcapacitor.annotation.CapacitorPlugin;
import com.google.android.play.core.appupdate.AppUpdateManager;
import com.google.android.play.core.appupdate.AppUpdateManagerFactory;
import com.google.android.play.core.appupdate.AppUpdateOptions;
import com.google.android.play.core.install.model.AppUpdateType;
import com.google.android.play.core.install.model.InstallStatus;
import com.google.android.play.core.install.model.UpdateAvailability;

/** Updates by Google Play, within the app. */
@CapacitorPlugin(name = "net.kaloran.app/store_update")
public class StorePlugin extends Plugin {

    private AppUpdateManager updates;

    @Override
    public void load() {
        updates = AppUpdateManagerFactory.create(getContext());
        updates.registerListener((state) -> {
            StoreEventsPlugin events = (StoreEventsPlugin) getBridge().getPlugin(StoreEventsPlugin.NAME).getInstance();
            events.tell(
                new JSObject()
                    .put("status", nameOf(state.installStatus()))
                    .put("bytesDownloaded", state.bytesDownloaded())
                    .put("totalBytesToDownload", state.totalBytesToDownload())
            );
        });
    }

    @PluginMethod
    public void getUpdateInfo(PluginCall call) {
        updates
            .getAppUpdateInfo()
            .addOnFailureListener((error) -> Answer.fail(call, error))
            .addOnSuccessListener((info) ->
                Answer.give(
                    call,
                    new JSObject()
                        .put("updateAvailability", availability(info.updateAvailability()))
                        .put("availableVersionCode", info.availableVersionCode())
                        .put("immediateAllowed", info.isUpdateTypeAllowed(AppUpdateType.IMMEDIATE))
                        .put("flexibleAllowed", info.isUpdateTypeAllowed(AppUpdateType.FLEXIBLE))
                        .put("installStatus", nameOf(info.installStatus()))
                )
            );
    }

    @PluginMethod
    public void startImmediate(PluginCall call) {
        start(call, AppUpdateType.IMMEDIATE);
    }

    @PluginMethod
    public void startFlexible(PluginCall call) {
        start(call, AppUpdateType.FLEXIBLE);
    }

    @PluginMethod
    public void completeFlexible(PluginCall call) {
        updates
            .completeUpdate()
            .addOnFailureListener((error) -> Answer.fail(call, error))
            .addOnSuccessListener((nothing) -> call.resolve());
    }

    @PluginMethod
    public void openStorePage(PluginCall call) {
        Uri page = Uri.parse("https://play.google.com/store/apps/details?id=" + getContext().getPackageName());
        Answer.open(this, call, new Intent(Intent.ACTION_VIEW, page));
    }

    private void start(PluginCall call, int type) {
        updates
            .getAppUpdateInfo()
            .addOnFailureListener((error) -> Answer.fail(call, error))
            .addOnSuccessListener((info) -> {
                if (!info.isUpdateTypeAllowed(type)) {
                    Answer.give(call, "NOT_AVAILABLE");
                    return;
                }
                updates
                    .startUpdateFlow(info, getActivity(), AppUpdateOptions.defaultOptions(type))
                    .addOnFailureListener((error) -> Answer.fail(call, error))
                    .addOnSuccessListener((result) -> Answer.give(call, outcome(result)));
            });
    }

    private static String outcome(int result) {
        if (result == Activity.RESULT_OK) return "ACCEPTED";
        return result == Activity.RESULT_CANCELED ? "CANCELED" : "FAILED";
    }

    private static String availability(int value) {
        switch (value) {
            case UpdateAvailability.UPDATE_AVAILABLE:
                return "UPDATE_AVAILABLE";
            case UpdateAvailability.UPDATE_NOT_AVAILABLE:
                return "UPDATE_NOT_AVAILABLE";
            case UpdateAvailability.DEVELOPER_TRIGGERED_UPDATE_IN_PROGRESS:
                return "DEVELOPER_TRIGGERED_UPDATE_IN_PROGRESS";
            default:
                return "UNKNOWN";
        }
    }

    private static String nameOf(int status) {
        switch (status) {
            case InstallStatus.PENDING:
                return "PENDING";
            case InstallStatus.DOWNLOADING:
                return "DOWNLOADING";
            case InstallStatus.DOWNLOADED:
                return "DOWNLOADED";
            case InstallStatus.INSTALLING:
                return "INSTALLING";
            case InstallStatus.INSTALLED:
                return "INSTALLED";
            case InstallStatus.FAILED:
                return "FAILED";
            case InstallStatus.CANCELED:
                return "CANCELED";
            default:
                return "UNKNOWN";
        }
    }
}
