import { type ComponentProps, createElement, type ReactElement } from "react";

type StyledTag = "div" | "h2" | "h3" | "h4" | "header" | "input" | "p" | "section" | "textarea";

/** Creates a component for an element with these classes. Users can add further ones with `className`. */
export const styledElement =
  <Tag extends StyledTag>(tag: Tag, classes: string, defaults?: Partial<ComponentProps<Tag>>) =>
  (props: ComponentProps<Tag>): ReactElement =>
    createElement<{ className?: string }>(tag, {
      ...defaults,
      ...props,
      className: props.className ? `${classes} ${props.className}` : classes,
    });
