/*
 * Remembers in memory which kinds of media a model refused, under a key made from provider and
 * model, until the provider's entries are cleared.
 */
import type { MediaKind } from "../../media/mediaCapabilities";
import { mediaRejectionKey } from "../../media/mediaRejections";
import type { StoreAccess } from "../state";

/** The kinds of media that models have refused since this window was opened. */
export interface MediaRejectionActions {
  recordMediaRejection(providerId: string | undefined, modelId: string | undefined, kind: MediaKind): void;
  clearMediaRejectionsForProvider(providerId: string): void;
}

export const createMediaRejectionActions = ({ get, set }: StoreAccess): MediaRejectionActions => ({
  recordMediaRejection: (providerId, modelId, kind) => {
    const { mediaRejections } = get();
    const key = mediaRejectionKey(providerId, modelId);
    const refused = mediaRejections[key] ?? [];
    // A known kind leaves the state untouched, so nothing is notified for a repeated refusal.
    if (!refused.includes(kind)) set({ mediaRejections: { ...mediaRejections, [key]: [...refused, kind] } });
  },
  clearMediaRejectionsForProvider: (providerId) => {
    const entries = Object.entries(get().mediaRejections);
    // Relies on the key of a provider alone being the start of its models' keys.
    const kept = entries.filter(([key]) => !key.startsWith(mediaRejectionKey(providerId)));
    if (kept.length < entries.length) set({ mediaRejections: Object.fromEntries(kept) });
  },
});
