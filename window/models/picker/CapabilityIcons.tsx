/*
 * Works out one support state for each kind of attachment and draws an icon for it. The state
 * picks the icon's style, and an untested kind also says so in its tooltip. Images and videos take
 * account of the rejections kept in the global store, while PDF support follows from the model
 * alone.
 */
import type { ProviderModel } from "../../../contract";
import {
  getMediaCapabilities,
  getMediaRejections,
  getPdfSupport,
  type MediaSupport,
  useGlobalStore,
} from "../../core";
import { useTranslation } from "../../i18n";
import { FileIcon, ImageIcon, VideoIcon } from "../../kit";
import styles from "./CapabilityIcons.module.css";

/**
 * The order of these keys is the order of the icons.
 */
const ICONS = { image: ImageIcon, video: VideoIcon, pdf: FileIcon };
type Kind = keyof typeof ICONS;

/** Shows which kinds of attachments a model takes. */
export function CapabilityIcons({ providerId, model }: { providerId: string; model: ProviderModel }) {
  const { t } = useTranslation();
  const rejections = useGlobalStore((state) => state.mediaRejections);
  const { image, video } = getMediaCapabilities(model, getMediaRejections(rejections, providerId, model.id));
  const support: Record<Kind, MediaSupport> = { image, video, pdf: getPdfSupport(model) };
  // One kind that is supported or untested is enough to show all three icons; an unsupported one
  // then differs by its style.
  if (Object.values(support).every((state) => state === "unsupported")) return null;
  return (
    <span className={styles.icons}>
      {(Object.keys(ICONS) as Kind[]).map((kind) => {
        const KindIcon = ICONS[kind];
        const label = t(`chat:modelSelector.capability.${kind}`);
        const title =
          support[kind] === "unknown" ? `${label} — ${t("chat:modelSelector.capability.untested")}` : label;
        return (
          <span key={kind} title={title} className={styles[support[kind]]}>
            <KindIcon size={14} />
          </span>
        );
      })}
    </span>
  );
}
