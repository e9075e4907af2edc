/*
 * Switches between the sign-in, sign-up, password and verification pages within one layout. A
 * state of "needsVerification" takes precedence over the page that the user chose.
 */
import { useState } from "react";
import { useAuthStore } from "../../core";
import { AuthGateLayout } from "./AuthGateLayout";
import { ForgotPasswordView } from "./ForgotPasswordView";
import { SignInView } from "./SignInView";
import { SignUpView } from "./SignUpView";
import { VerifyEmailView } from "./VerifyEmailView";

export function SignInPages() {
  const { authState, clearError } = useAuthStore();
  const [view, setView] = useState<"signup" | "forgot">();
  // Kept here rather than in SignInView, so the address survives when the verification page
  // temporarily replaces that view.
  const [email, setEmail] = useState("");

  // Each change of page drops the error, which the pages share through the store, and the typed
  // address. Without an argument it returns to sign-in.
  const show = (next?: "signup" | "forgot") => {
    clearError();
    setEmail("");
    setView(next);
  };
  const backToSignIn = () => show();
  return (
    <AuthGateLayout>
      {authState === "needsVerification" ? (
        <VerifyEmailView />
      ) : view === "signup" ? (
        <SignUpView onBack={backToSignIn} />
      ) : view === "forgot" ? (
        <ForgotPasswordView onBack={backToSignIn} />
      ) : (
        <SignInView
          email={email}
          onEmailChange={setEmail}
          onForgot={() => show("forgot")}
          onSignUp={() => show("signup")}
        />
      )}
    </AuthGateLayout>
  );
}
