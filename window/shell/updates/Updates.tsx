/*
 * Connects the two update views to their data: the card follows the host's update events, the
 * changelog depends on the last version seen. Clicks on the card change the local state first and
 * then call the host, and a rejected call turns the card into an error.
 */
import { getErrorMessage } from "../../core";
import { lazyView } from "../../kit";
import { useUpdateEvents } from "./updateState";
import { useChangelogOnUpgrade } from "./useChangelogOnUpgrade";

/**
 * The dynamic imports keep both views out of the code that is loaded with this component.
 */
const UpdateCard = lazyView(async () => (await import("./UpdateCard")).UpdateCard);
const UpdateNotification = lazyView(async () => (await import("./UpdateNotification")).UpdateNotification);

/** Announces an available update, and shows what is new after one. */
export function Updates({ isOnboardingDone }: { isOnboardingDone: boolean }) {
  const [update, setUpdate] = useUpdateEvents();
  const { changelog, close } = useChangelogOnUpgrade();
  // Keeps the `update` of the render in which the button was pressed. After a failed restart the
  // version is therefore still known, although the state has been null since the click.
  const showFailure = (error: unknown) =>
    setUpdate({ phase: "error", version: update?.version, error: getErrorMessage(error), collapsed: false });
  return (
    <>
      {changelog && isOnboardingDone && <UpdateNotification changelog={changelog} onClose={close} />}
      {update && (
        <UpdateCard
          {...update}
          onDownload={() => {
            // Switches the phase before the host answers, so the card reacts at once. Clearing the
            // progress makes a retry begin at 0 again.
            setUpdate({ ...update, phase: "downloading", progress: undefined });
            window.hostAPI.downloadUpdate().catch(showFailure);
          }}
          onRestart={() => {
            // Takes the card away while the host prepares the restart; a failure brings it back as
            // an error.
            setUpdate(null);
            window.hostAPI.restartToInstallUpdate().catch(showFailure);
          }}
          onCollapse={() => setUpdate({ ...update, collapsed: !update.collapsed })}
          onClose={() => setUpdate(null)}
        />
      )}
    </>
  );
}
