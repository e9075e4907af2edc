import { isRecord } from "../../../contract";
import styles from "./PermissionContent.module.css";
import { showHidden } from "./showHidden";

const textOf = (value: unknown): string =>
  showHidden(typeof value === "string" ? value : JSON.stringify(value, null, 2));

/** What a call is given, whole. `told` is what the user reads beside it already. */
export function CallArguments({ args, told = [] }: { args: unknown; told?: readonly unknown[] }) {
  const shown = isRecord(args) ? Object.entries(args).filter(([, value]) => !told.includes(value)) : [];
  return (
    shown.length > 0 && (
      <dl className={styles.arguments}>
        {shown.map(([name, value]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd>{textOf(value)}</dd>
          </div>
        ))}
      </dl>
    )
  );
}
