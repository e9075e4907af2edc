/*
 * Lays one picture at a time over the chat, with buttons and arrow keys to move through the list.
 * Buttons, dots and keys change a single index, which wraps around at both ends. Keys are caught
 * at the window while the carousel is active, so they don't reach the chat. Clicks on the overlay
 * close it, and therefore its buttons must keep their clicks to themselves.
 */
import { type SyntheticEvent, useEffect, useRef, useState } from "react";
import { contentAddress } from "../../bridge";
import { useTranslation } from "../../i18n";
import { ChevronLeftIcon, ChevronRightIcon, CloseIcon, useBorrowedFocus, useModalFocusTrap } from "../../kit";
import type { ImageCarouselProps } from "../../transcript";
import styles from "./ImageCarousel.module.css";

/** Shows pictures in full size over a chat. A click outside its buttons closes it. */
export function ImageCarousel({ images, startIndex, isActive, onClose }: ImageCarouselProps) {
  const { t } = useTranslation();
  // The start index is read only on mounting. A later change of it doesn't move an open carousel.
  const [index, setIndex] = useState(startIndex);
  // The length is added because % keeps the sign in JavaScript: from 0 of 3 pictures, a step of -1
  // gives (0 - 1 + 3) % 3 = 2. Working from the current value makes quick key presses add up.
  const step = (by: number) => setIndex((shown) => (shown + by + images.length) % images.length);

  const overlay = useRef<HTMLDivElement>(null);
  const holdFocus = useModalFocusTrap(overlay, onClose);
  useBorrowedFocus(overlay);

  // Holds the newest handler. The listener calls it through the ref and so sees the current
  // onClose and number of pictures without being registered again at each render.
  const takeKey = useRef((_event: KeyboardEvent) => {});
  takeKey.current = (event) => {
    if (event.key === "Escape") onClose();
    else if (event.key === "ArrowLeft") step(-1);
    else if (event.key === "ArrowRight") step(1);
    else return;
    // Reached just for the three handled keys. Others have returned above and go on to the page as
    // usual.
    event.preventDefault();
    event.stopPropagation();
  };
  useEffect(() => {
    // An inactive carousel leaves the keys alone, so Escape and the arrows work elsewhere.
    if (!isActive) return;
    // Listens before the chat does: there, Escape would stop the running reply.
    const listen = (event: KeyboardEvent) => takeKey.current(event);
    window.addEventListener("keydown", listen, true);
    // The capture flag must be the same as on adding, or the listener would stay registered.
    return () => window.removeEventListener("keydown", listen, true);
  }, [isActive]);

  // Wraps the action of a button. Without stopping the click, it would bubble to the overlay and
  // close the carousel, even when the user just wants the next picture.
  const control = (action: () => void) => (event: SyntheticEvent) => {
    event.stopPropagation();
    action();
  };
  return (
    <div
      ref={overlay}
      role="dialog"
      aria-label={t("chat:input.preview.imageNumbered", { idx: index + 1 })}
      tabIndex={-1}
      onKeyDown={holdFocus}
      className={styles.overlay}
      data-testid="image-carousel-modal"
      onClick={onClose}
    >
      <button
        type="button"
        className={styles.close}
        aria-label={t("common:buttons.close")}
        onClick={control(onClose)}
      >
        <CloseIcon size={20} />
      </button>
      {images[index] && (
        <img
          src={contentAddress(images[index])}
          alt={`carousel-${index}`}
          className={styles.image}
          data-testid="image-carousel-image"
        />
      )}
      {images.length > 1 && (
        <>
          <button
            type="button"
            className={`${styles.arrow} ${styles.previous}`}
            aria-label={t("common:buttons.previous")}
            data-testid="image-carousel-prev"
            onClick={control(() => step(-1))}
          >
            <ChevronLeftIcon size={28} />
          </button>
          <button
            type="button"
            className={`${styles.arrow} ${styles.next}`}
            aria-label={t("common:buttons.next")}
            data-testid="image-carousel-next"
            onClick={control(() => step(1))}
          >
            <ChevronRightIcon size={28} />
          </button>
          <nav className={styles.dots} data-testid="image-carousel-nav">
            {images.map((image, dot) => (
              <button
                // biome-ignore lint/suspicious/noArrayIndexKey: the same picture may come twice
                key={`${dot}-${image.slice(-20)}`}
                type="button"
                aria-label={t("chat:input.preview.expandNumbered", { index: dot + 1, count: images.length })}
                aria-current={dot === index || undefined}
                className={styles.dot}
                onClick={control(() => setIndex(dot))}
              />
            ))}
          </nav>
        </>
      )}
    </div>
  );
}
