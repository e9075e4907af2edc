/*
 * Plays one attached video, with a loading text or a failure and a retry button in its place. The
 * video's events and a timer compete to end the loading, and both settle the loading and failure
 * states together. Retry resets the two and raises a counter that is the video element's key, so
 * loading starts over with a new element.
 */
import { useEffect, useRef, useState } from "react";
import { contentAddress } from "../../../bridge";
import { useTranslation } from "../../../i18n";
import { Button } from "../../../kit";
import styles from "./AttachmentVideoPlayer.module.css";

const LOAD_LIMIT_MS = 30_000;
/** a video keeps playing up to this many px outside the visible area */
const PLAY_MARGIN = 200;

type Failure = "noSource" | "loadTimedOut" | "failedToLoad";

/**
 * The key gives a new src a new Player, so the failure and reload count of the former video don't
 * carry over.
 */
export const AttachmentVideoPlayer = ({ src, name }: { src: string; name: string }) => (
  <Player key={src} src={src} name={name} />
);

function Player({ src, name }: { src: string; name: string }) {
  const { t } = useTranslation();
  const wrapper = useRef<HTMLDivElement>(null);
  const [reloads, setReloads] = useState(0);
  const [isLoading, setLoading] = useState(Boolean(src));
  const [failure, setFailure] = useState<Failure | undefined>(src ? undefined : "noSource");
  const end = (next?: Failure) => {
    setLoading(false);
    setFailure(next);
  };

  useEffect(() => {
    if (!isLoading) return;
    const timer = setTimeout(() => {
      setLoading(false);
      setFailure("loadTimedOut");
    }, LOAD_LIMIT_MS);
    // Stops the timer once loading ends, so a video that loaded after 5 s isn't declared timed out
    // at 30 s.
    return () => clearTimeout(timer);
  }, [isLoading]);
  useEffect(() => {
    if (!wrapper.current || typeof IntersectionObserver === "undefined") return;
    const observer = new IntersectionObserver(
      ([{ isIntersecting }]) => {
        // Looks the video up each time, because a retry replaces the element while the observer
        // stays on the wrapper. During a failure there is none to pause.
        if (!isIntersecting) wrapper.current?.querySelector("video")?.pause();
      },
      { rootMargin: `${PLAY_MARGIN}px` },
    );
    observer.observe(wrapper.current);
    return () => observer.disconnect();
  }, []);

  return (
    <div ref={wrapper} className={styles.player}>
      {isLoading && <div className={styles.box}>{t("common:status.loadingEllipsis")}</div>}
      {failure ? (
        <div className={styles.box}>
          {t(`chat:video.${failure}`)}
          <Button
            onClick={() => {
              setFailure(undefined);
              setLoading(true);
              setReloads(reloads + 1);
            }}
          >
            {t("common:buttons.retry")}
          </Button>
        </div>
      ) : (
        // biome-ignore lint/a11y/useMediaCaption: there are no captions
        <video
          key={reloads}
          src={contentAddress(src)}
          controls
          playsInline
          preload="metadata"
          aria-label={name}
          hidden={isLoading}
          onLoadedData={() => end()}
          onError={() => end("failedToLoad")}
        />
      )}
    </div>
  );
}
