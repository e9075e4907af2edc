/*
 * Small building blocks for the sign-in forms: a labelled input, a submit button, a button styled
 * as a link, and notes for errors and successes. They hold no state; values and handlers come from
 * the form that uses them.
 */
import type { ComponentProps, ReactNode } from "react";
import { useTranslation } from "../../i18n";
import { Button, Note } from "../../kit";
import styles from "./AuthGate.module.css";

interface AuthFieldProps extends Omit<ComponentProps<"input">, "onChange"> {
  id: string;
  label: string;
  labelRight?: ReactNode;
  onChange: (value: string) => void;
}

/**
 * `onChange` is taken out of the props, so the spread at the end can't replace the handler that
 * passes on the plain text. A `className` from the caller does replace the default style.
 */
export const AuthField = ({ id, label, labelRight, onChange, ...input }: AuthFieldProps) => (
  <div className={styles.field}>
    <div className={styles.labelRow}>
      <label htmlFor={id}>{label}</label>
      {labelRight}
    </div>
    <input id={id} className={styles.input} onChange={(event) => onChange(event.target.value)} {...input} />
  </div>
);

interface AuthSubmitButtonProps {
  loading?: boolean;
  /**
   * Without it, a loading button shows the text for signing in, so other forms pass their own.
   */
  loadingLabel?: string;
  children: ReactNode;
}

export function AuthSubmitButton({ loading, loadingLabel, children }: AuthSubmitButtonProps) {
  const { t } = useTranslation();
  return (
    <Button type="submit" variant="primary" busy={loading} className={styles.wide}>
      {loading ? (loadingLabel ?? t("common:auth.signingIn")) : children}
    </Button>
  );
}

/**
 * The type "button" keeps a click from submitting a surrounding form.
 */
export const LinkButton = (props: ComponentProps<"button">) => (
  <button type="button" className={styles.link} {...props} />
);

/**
 * Renders nothing for null or an empty string.
 */
export const AuthErrorMessage = ({ message }: { message: string | null }) =>
  message && <Note>{message}</Note>;

export const AuthSuccessMessage = ({ message }: { message: string }) => <Note tone="success">{message}</Note>;
