/*
 * Lets a diagram be drawn only once it's needed. One hook tells whether an element has come near
 * the visible area; the other returns a known drawing, or requests one as soon as the caller wants
 * it.
 */
import { type RefObject, useEffect, useMemo, useState } from "react";
import { useTranslation } from "../../i18n";
import { type DiagramTheme, type Drawing, recallDrawing } from "./diagramRecords";
import { drawDiagram } from "./drawDiagram";

/** Whether the element has ever come near the visible part of the window. */
export function useIsNear(element: RefObject<HTMLElement | null>): boolean {
  const [isNear, setNear] = useState(false);
  useEffect(() => {
    // Once the element was near, no new observer is made, so the value never returns to false.
    if (!element.current || isNear) return;
    const observer = new IntersectionObserver(
      (entries) => entries.some(({ isIntersecting }) => isIntersecting) && setNear(true),
      { rootMargin: "100px 0px" },
    );
    observer.observe(element.current);
    return () => observer.disconnect();
  }, [element, isNear]);
  return isNear;
}

/** The drawing of a diagram's text, or nothing until it's drawn. Earlier drawings are reused. */
export function useDrawing(text: string, theme: DiagramTheme, isWanted: boolean): Drawing | undefined {
  const { t } = useTranslation();
  const recalled = useMemo(() => recallDrawing(text, theme), [text, theme]);
  const [drawn, setDrawn] = useState<{ text: string; theme: DiagramTheme; drawing: Drawing }>();
  const drawing = recalled ?? (drawn?.text === text && drawn.theme === theme ? drawn.drawing : undefined);
  // A failure is stored as a drawing too, so it ends the search instead of causing another
  // request.
  const isMissing = isWanted && !drawing;
  useEffect(() => {
    if (!isMissing) return;
    // The cleanup clears this, so a late answer for an earlier text or theme is dropped.
    let isCurrent = true;
    void drawDiagram(text, theme).then((answer) => {
      if (isCurrent)
        setDrawn({ text, theme, drawing: answer ?? { error: t("chat:mermaid.errors.renderFailed") } });
    });
    return () => {
      isCurrent = false;
    };
  }, [text, theme, isMissing, t]);
  return drawing;
}
