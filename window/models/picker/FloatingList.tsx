import { type ComponentProps, type RefObject, useEffect, useLayoutEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { useBorrowedFocus, zIndexLayers } from "../../workspace/kit";
import styles from "./FloatingList.module.css";
import { type ListPlace, placeList } from "./placeList";

interface FloatingListProps extends ComponentProps<"div"> {
  trigger: RefObject<HTMLElement | null>;
  onClose: () => void;
}

/**
 * A list over the window beside its trigger. It stays there while the page scrolls under it, as it does during
 * a reply. Escape and a press elsewhere close it.
 */
export function FloatingList({ trigger, onClose, className = "", ...props }: FloatingListProps) {
  const surface = useRef<HTMLDivElement>(null);
  const place = usePlace(trigger);
  const close = useRef(onClose);
  close.current = onClose;
  useBorrowedFocus(surface);

  useEffect(() => {
    const closeOutside = ({ target }: MouseEvent) => {
      if (![trigger, surface].some(({ current }) => current?.contains(target as Node))) close.current();
    };
    document.addEventListener("mousedown", closeOutside, true);
    return () => document.removeEventListener("mousedown", closeOutside, true);
  }, [trigger]);

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: its owner gives the role
    <div
      ref={surface}
      tabIndex={-1}
      className={`${styles.surface} ${className}`}
      style={{ ...place, zIndex: zIndexLayers.contextMenu }}
      onKeyDown={(event) => {
        if (event.key === "Tab") onClose();
        if (event.key !== "Escape") return;
        event.preventDefault();
        event.stopPropagation();
        onClose();
      }}
      {...props}
    />,
    document.body,
  );
}

function usePlace(trigger: RefObject<HTMLElement | null>): ListPlace | undefined {
  const [place, setPlace] = useState<ListPlace>();
  useLayoutEffect(() => {
    const follow = () => {
      const rect = trigger.current?.getBoundingClientRect();
      if (rect) setPlace(placeList(rect, { width: window.innerWidth, height: window.innerHeight }));
    };
    follow();
    window.addEventListener("resize", follow);
    window.addEventListener("scroll", follow, true);
    return () => {
      window.removeEventListener("resize", follow);
      window.removeEventListener("scroll", follow, true);
    };
  }, [trigger]);
  return place;
}
