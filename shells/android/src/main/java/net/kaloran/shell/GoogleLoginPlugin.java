package net.kaloran.shell;

import androidx.core.content.ContextCompat;
import androidx.credentials.Credential;
import androidx.credentials.CredentialManager;
import androidx.credentials.CredentialManagerCallback;
import androidx.credentials.GetCredentialRequest;
import androidx.credentials.GetCredentialResponse;
import androidx.credentials.exceptions.GetCredentialCancellationException;
import androidx.credentials.exceptions.GetCredentialException;
import com.getcapacitor.JSObject;
import com.getcapacitor.Plugin;
import com.getcapacitor.PluginCall;
import com.getcapacitor.PluginMethod;
import com.getcapacitor.annotation.CapacitorPlugin;
import com.google.android.libraries.identity.googleid.GetSignInWithGoogleOption;
import com.google.android.libraries.identity.googleid.GoogleIdTokenCredential;

/** Lets the player choose a Google account. */
@CapacitorPlugin(name = "net.kaloran.app/google_login")
public class GoogleLoginPlugin extends Plugin {

    /** Google's services do the asking, and some phones have none. */
    @PluginMethod
    public void isAvailable(PluginCall call) {
        try {
            Answer.give(call, getContext().getPackageManager().getApplicationInfo("com.google.android.gms", 0).enabled);
        } catch (Exception error) {
            Answer.give(call, false);
        }
    }

    @PluginMethod
    public void signIn(PluginCall call) {
        GetSignInWithGoogleOption option = new GetSignInWithGoogleOption.Builder(call.getString("serverClientId", ""))
            .setNonce(call.getString("nonce"))
            .build();
        CredentialManager.create(getContext()).getCredentialAsync(
            getActivity(),
            new GetCredentialRequest.Builder().addCredentialOption(option).build(),
            null,
            ContextCompat.getMainExecutor(getContext()),
            new CredentialManagerCallback<GetCredentialResponse, GetCredentialException>() {
                @Override
                public void onResult(GetCredentialResponse response) {
                    Credential credential = response.getCredential();
                    if (!credential.getType().equals(GoogleIdTokenCredential.TYPE_GOOGLE_ID_TOKEN_CREDENTIAL)) {
                        call.reject("Not a Google account", "UNEXPECTED_CREDENTIAL");
                        return;
                    }
                    GoogleIdTokenCredential account = GoogleIdTokenCredential.createFrom(credential.getData());
                    Answer.give(
                        call,
                        new JSObject().put("idToken", account.getIdToken()).put("displayName", account.getDisplayName())
                    );
                }

                @Override
                public void onError(GetCredentialException error) {
                    if (error instanceof GetCredentialCancellationException) call.reject("Canceled", "CANCELED");
                    else Answer.fail(call, error);
                }
            }
        );
    }
}
