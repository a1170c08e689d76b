package net.kaloran.shell;

import android.content.Context;
import android.content.Intent;
import android.content.SharedPreferences;
import android.net.Uri;
import com.android.installreferrer.api.InstallReferrerClient;
import com.android.installreferrer.api.InstallReferrerStateListener;
import com.getcapacitor.JSObject;
import com.getcapacitor.Plugin;
import com.getcapacitor.PluginCall;
import com.getcapacitor.PluginMethod;
import com.getcapacitor.annotation.CapacitorPlugin;

/** The links that brought somebody here. Each is handed over once. */
@CapacitorPlugin(name = "net.kaloran.app/app_link")
public class LinksPlugin extends Plugin {

    private String link;
    private String invitation;

    @Override
    public void load() {
        keep(getActivity().getIntent());
    }

    @Override
    protected void handleOnNewIntent(Intent intent) {
        keep(intent);
        if (link != null || invitation != null) notifyListeners("call", new JSObject().put("method", "arrived"));
    }

    private void keep(Intent intent) {
        Uri address = intent.getData();
        // Who comes back by the list of open apps brings the old link again.
        boolean isOld = (intent.getFlags() & Intent.FLAG_ACTIVITY_LAUNCHED_FROM_HISTORY) != 0;
        if (address == null || isOld || !Intent.ACTION_VIEW.equals(intent.getAction())) return;
        String path = address.getPath();
        if (path != null && path.startsWith("/i/")) invitation = address.toString();
        else link = address.toString();
    }

    @PluginMethod
    public void takePendingLink(PluginCall call) {
        Answer.give(call, link);
        link = null;
    }

    @PluginMethod
    public void takePendingInviteLink(PluginCall call) {
        Answer.give(call, invitation);
        invitation = null;
    }

    /** Google Play tells it again and again, for months. */
    @PluginMethod
    public void takeInstallReferrer(PluginCall call) {
        SharedPreferences kept = getContext().getSharedPreferences("install_referrer", Context.MODE_PRIVATE);
        if (kept.getBoolean("taken", false)) {
            call.resolve();
            return;
        }
        InstallReferrerClient store = InstallReferrerClient.newBuilder(getContext()).build();
        store.startConnection(
            new InstallReferrerStateListener() {
                private boolean isAnswered;

                @Override
                public void onInstallReferrerSetupFinished(int code) {
                    if (isAnswered) return;
                    isAnswered = true;
                    try {
                        boolean isKnown = code == InstallReferrerClient.InstallReferrerResponse.OK;
                        Answer.give(call, isKnown ? store.getInstallReferrer().getInstallReferrer() : null);
                        if (code != InstallReferrerClient.InstallReferrerResponse.SERVICE_UNAVAILABLE) {
                            kept.edit().putBoolean("taken", true).apply();
                        }
                    } catch (Exception error) {
                        Answer.fail(call, error);
                    }
                    store.endConnection();
                }

                @Override
                public void onInstallReferrerServiceDisconnected() {
                    if (!isAnswered) call.resolve();
                    isAnswered = true;
                }
            }
        );
    }
}
