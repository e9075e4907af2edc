/*
 * Catches render errors of its children and swaps them for the recovery screen, except for those
 * that come from the editor's teardown. React calls getDerivedStateFromError first and
 * componentDidCatch afterwards, which logs the error and adds the component stack to the state.
 */
import { Component, type ErrorInfo, type ReactNode } from "react";
import { getErrorMessage, LogCategory, logger } from "../../core";
import { isBenignEditorTeardownError } from "./isBenignEditorTeardownError";
import { RecoveryScreen } from "./RecoveryScreen";

interface ErrorBoundaryState {
  /**
   * Wrapped in an object, so that even a thrown null or undefined counts as a failure.
   */
  failure?: { error: unknown; componentStack?: string | null };
}

/** Shows the recovery screen when a component throws while rendering. */
export class ErrorBoundary extends Component<{ children: ReactNode }, ErrorBoundaryState> {
  override state: ErrorBoundaryState = {};

  static getDerivedStateFromError(error: unknown): ErrorBoundaryState | null {
    // Null leaves the state as it is, so render goes on returning the children.
    return isBenignEditorTeardownError(error) ? null : { failure: { error } };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    const message = getErrorMessage(error);
    if (isBenignEditorTeardownError(error)) {
      logger.warn(LogCategory.APP, message);
      return;
    }
    const stack = (error instanceof Error && error.stack) || "";
    logger.error(LogCategory.APP, "Uncaught error: {}\n{}\n{}", message, stack, componentStack ?? "");
    this.setState({ failure: { error, componentStack } });
  }

  override render(): ReactNode {
    const { failure } = this.state;
    return failure ? <RecoveryScreen {...failure} /> : this.props.children;
  }
}
