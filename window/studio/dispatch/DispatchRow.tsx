/*
 * Renders the navigation entry for phone access. The status from the store becomes a state and
 * then a tone, which sets the colour, and the number of attached phones is shown next to the
 * label.
 */
import { useTranslation } from "../../i18n";
import { PhoneIcon } from "../../kit";
import { NavRow } from "../sidebar/StudioNav";
import { useStudioPage, useStudioProjectsStore } from "../store/studioProjectsStore";
import styles from "./dispatch.module.css";
import { PHONE_ACCESS_TONE_COLOURS, phoneAccessState, phoneAccessTone, titleKeyOf } from "./phoneAccessState";
import { usePhoneAccessStore, usePhoneAccessSubscription } from "./phoneAccessStore";

/** Opens the phone access page, and shows the connection's state. */
export function DispatchRow() {
  const { t } = useTranslation();
  usePhoneAccessSubscription();
  const status = usePhoneAccessStore((store) => store.status);
  const state = phoneAccessState(status);
  const tone = phoneAccessTone(state);
  // Counts as 0 while there is no status yet.
  const count = status?.attachedClientCount ?? 0;
  const label = t("common:studio.nav.dispatch");
  // Only for the spoken label. With two phones attached, it becomes the entry's name, a colon, the
  // title of the state, and then a sentence with the count.
  const phones = count > 0 ? `. ${t("common:studio.dispatch.active.body", { count })}` : "";
  // With the tone "idle" the row has neither an indicator nor an `aria-label`, so its visible text
  // is its name. With any other tone the indicator appears, but it stays without a number while no
  // phone is attached.
  return (
    <NavRow
      icon={PhoneIcon}
      isSelected={useStudioPage() === "dispatch"}
      aria-label={tone === "idle" ? undefined : `${label}: ${t(titleKeyOf(state))}${phones}`}
      onClick={() => useStudioProjectsStore.getState().openPage("dispatch")}
    >
      {label}
      {tone !== "idle" && (
        <span className={styles.rowState} style={{ color: PHONE_ACCESS_TONE_COLOURS[tone] }}>
          {count > 0 && count}
        </span>
      )}
    </NavRow>
  );
}
