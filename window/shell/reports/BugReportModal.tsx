/*
 * Renders the bug report form only while the shared store's `isOpen` is set, importing the form's
 * module dynamically.
 */
import { lazyView } from "../../kit";
import { useErrorReportStore } from "../../transcript";

const BugReportForm = lazyView(async () => (await import("./BugReportForm")).BugReportForm);

export function BugReportModal({ projectPath }: { projectPath: string }) {
  const isOpen = useErrorReportStore((state) => state.isOpen);
  return isOpen && <BugReportForm projectPath={projectPath} />;
}
