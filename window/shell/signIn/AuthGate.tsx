import { type ReactNode, useEffect, useState } from "react";
import { useAuthStore } from "../../core";
import { useTranslation } from "../../i18n";
import { Spinner } from "../../kit";
import styles from "./AuthGate.module.css";
import { AuthGateLayout } from "./AuthGateLayout";
import { ForgotPasswordView } from "./ForgotPasswordView";
import { SignInView } from "./SignInView";
import { SignUpView } from "./SignUpView";
import { VerifyEmailView } from "./VerifyEmailView";

/** Stands before the application until the user is signed in, or goes on without an account. */
export function AuthGate({ children }: { children: ReactNode }) {
  const { t } = useTranslation();
  const { authState, checkAuth, loadProviders, clearError } = useAuthStore();
  const [view, setView] = useState<"signup" | "forgot">();
  const [email, setEmail] = useState("");

  useEffect(() => {
    void checkAuth();
    void loadProviders();
  }, [checkAuth, loadProviders]);

  if (authState === "authenticated" || authState === "skipped") return children;
  if (authState === "loading")
    return (
      <AuthGateLayout showCard={false}>
        <p className={styles.loading}>
          <Spinner /> {t("common:status.loading")}
        </p>
      </AuthGateLayout>
    );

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
