import { type ComponentProps, type RefObject, useEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { isSameValue } from "../../core";
import { useBorrowedFocus, zIndexLayers } from "../../kit";
import styles from "./FloatingList.module.css";
import { type ListPlace, placeList } from "./placeList";

interface FloatingListProps extends ComponentProps<"div"> {
  trigger: RefObject<HTMLElement | null>;
  onClose: () => void;
}

/**
 * A floating list beside its trigger. When the page scrolls, for example during a reply, the list stays open
 * beside the trigger. Escape, Tab or a click elsewhere closes it.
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
    // biome-ignore lint/a11y/noStaticElementInteractions: the caller passes the role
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
  const measure = () => {
    const rect = trigger.current?.getBoundingClientRect();
    return rect && placeList(rect, { width: window.innerWidth, height: window.innerHeight });
  };
  // Measured before the first render: without a height limit, the list would draw all its rows.
  const [place, setPlace] = useState(measure);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it only reads the trigger
  useEffect(() => {
    const follow = () => {
      const next = measure();
      setPlace((before) => (isSameValue(before, next) ? before : next));
    };
    window.addEventListener("resize", follow);
    window.addEventListener("scroll", follow, true);
    return () => {
      window.removeEventListener("resize", follow);
      window.removeEventListener("scroll", follow, true);
    };
  }, [trigger]);
  return place;
}
