import { type RefObject, useEffect, useRef } from "react";
import { useTranslation } from "../../i18n";
import { forwardKeys } from "./forwardKeys";
import { forwardPointer } from "./forwardPointer";
import { PageRequests } from "./PageRequests";
import type { RemoteWebView } from "./RemoteWebView";
import styles from "./WebViewSurface.module.css";

interface WebViewSurfaceProps {
  view: RemoteWebView;
  zoom: number;
  isShown: boolean;
  isCovered: boolean;
  /** the hidden text field that has the focus while the user types into the page */
  fieldRef: RefObject<HTMLTextAreaElement | null>;
  /** whether the focus is in the page or its toolbar */
  hasKeyboard: () => boolean;
}

/** The picture of the page, which also receives the pointer and keyboard events for it. */
export function WebViewSurface({
  view,
  zoom,
  isShown,
  isCovered,
  fieldRef,
  hasKeyboard,
}: WebViewSurfaceProps) {
  const { t } = useTranslation();
  const canvasRef = useRef<HTMLCanvasElement>(null);

  useEffect(() => {
    const [canvas, field] = [canvasRef.current, fieldRef.current];
    if (!canvas || !field) return;
    const listening = new AbortController();
    const takeFocus = ({ offsetX, offsetY }: MouseEvent) => {
      // Moves the field to the pointer, because input methods show their suggestions at the field.
      field.style.translate = `${offsetX}px ${offsetY}px`;
      field.focus({ preventScroll: true });
    };
    forwardPointer(canvas, view, takeFocus, listening.signal);
    forwardKeys(field, view, listening.signal);
    view.draw = async (jpeg) => {
      const picture = await createImageBitmap(new Blob([jpeg as Uint8Array<ArrayBuffer>]));
      canvas.getContext("bitmaprenderer")?.transferFromImageBitmap(picture);
    };
    const stop = view.on((event) => {
      if (event.type === "cursor") canvas.style.cursor = event.cursor;
    });
    return () => {
      listening.abort();
      stop();
    };
  }, [view, fieldRef]);

  useEffect(() => {
    const canvas = canvasRef.current;
    if (!canvas) return;
    const report = () => {
      const { offsetWidth: width, offsetHeight: height } = canvas;
      const layout = { width: width || 1280, height: height || 800, zoom, pixelRatio: devicePixelRatio };
      view.setLayout({ ...layout, isShown: isShown && width > 0 && !document.hidden });
    };
    // The observer reports once at the start.
    const observer = new ResizeObserver(report);
    observer.observe(canvas);
    document.addEventListener("visibilitychange", report);
    return () => {
      observer.disconnect();
      document.removeEventListener("visibilitychange", report);
    };
  }, [view, zoom, isShown]);

  return (
    <>
      <div className={styles.surface} inert={isCovered}>
        <canvas ref={canvasRef} className={styles.picture} data-testid="web-view" />
        <textarea
          ref={fieldRef}
          className={styles.field}
          aria-label={t("common:webView.page")}
          autoComplete="off"
          spellCheck={false}
        />
      </div>
      <PageRequests view={view} canvasRef={canvasRef} fieldRef={fieldRef} hasKeyboard={hasKeyboard} />
    </>
  );
}
