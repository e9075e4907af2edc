import { type ComponentProps, createElement, type JSX } from "react";

/** An element that always carries these classes, besides those its user gives it. */
export const styledElement =
  <Tag extends keyof JSX.IntrinsicElements>(tag: Tag, classes: string, defaults?: ComponentProps<Tag>) =>
  ({ className, ...props }: ComponentProps<Tag> & { className?: string }) =>
    createElement(tag, {
      ...defaults,
      ...props,
      className: className ? `${classes} ${className}` : classes,
    });
