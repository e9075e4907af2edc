import { type ComponentProps, createElement, type ReactElement } from "react";

type StyledTag = "div" | "h2" | "h3" | "h4" | "header" | "input" | "p" | "section" | "textarea";

/** An element that always carries these classes, besides those its user gives it. */
export const styledElement =
  <Tag extends StyledTag>(tag: Tag, classes: string, defaults?: Partial<ComponentProps<Tag>>) =>
  (props: ComponentProps<Tag>): ReactElement =>
    createElement<{ className?: string }>(tag, {
      ...defaults,
      ...props,
      className: props.className ? `${classes} ${props.className}` : classes,
    });
