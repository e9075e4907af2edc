/*
 * Decides from the auth state whether to show the application, a loading notice or the sign-in
 * pages. It starts the account check and the loading of providers when it mounts, and the store's
 * answers then re-render it.
 */
import { type ReactNode, useEffect } from "react";
import { useAuthStore } from "../../core";
import { useTranslation } from "../../i18n";
import { lazyView, Spinner } from "../../kit";
import styles from "./AuthGate.module.css";
import { AuthGateLayout } from "./AuthGateLayout";

/**
 * Loaded on first use, so a user who is already signed in doesn't load the pages.
 */
const SignInPages = lazyView<object>(async () => (await import("./SignInPages")).SignInPages);

/** Shows the sign-in pages until the user signs in or continues without an account. */
export function AuthGate({ children }: { children: ReactNode }) {
  const { t } = useTranslation();
  const { authState, checkAuth, loadProviders } = useAuthStore();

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
  // Any other state ends here, including "needsVerification", which SignInPages handles itself.
  return <SignInPages />;
}
