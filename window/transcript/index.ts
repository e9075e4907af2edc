export { useErrorReportStore } from "./reports/errorReportStore";
