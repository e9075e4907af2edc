/*
 * Runs the hosted set-up while someone is signed in: once after loading it, then whenever the
 * providers, the email or the billing state change. Signing out or unmounting ends the
 * subscriptions.
 */
import { useEffect } from "react";
import { useAuthStore, useGlobalStore } from "../../core";

/** Gives the hosted provider its key and models while the user's account pays for them. */
export function useVantreAutoSetup(): void {
  const isSignedIn = useAuthStore((account) => account.authState === "authenticated");
  useEffect(() => {
    if (!isSignedIn) return;
    let hasEnded = false;
    const stops: (() => void)[] = [];
    void import("./hostedSetup").then(({ createHostedSetup }) => {
      // The import may finish after the clean-up, which would then have missed these
      // subscriptions.
      if (hasEnded) return;
      // Also false after the clean-up, so a run still waiting treats the account as unpaid.
      const run = createHostedSetup(() => !hasEnded && useAuthStore.getState().hasBilling);
      stops.push(
        useGlobalStore.subscribe((now, before) => now.providers !== before.providers && run()),
        useAuthStore.subscribe(
          (now, before) => (now.email !== before.email || now.hasBilling !== before.hasBilling) && run(),
        ),
      );
      // Subscriptions report only later changes, so the present state needs a run of its own.
      void run();
    });
    return () => {
      hasEnded = true;
      for (const stop of stops) stop();
    };
  }, [isSignedIn]);
}
