import { Component, type ErrorInfo, type ReactNode } from "react";
import { getErrorMessage, LogCategory, logger } from "../../core";
import { useTranslation } from "../../i18n";
import { Button, EmptyState } from "../../kit";

interface Props {
  /** with another tab the view gets another try */
  tabId: string | undefined;
  children: ReactNode;
}

interface State {
  tabId?: string;
  failure?: { error: unknown };
}

/**
 * A tab whose stored content can't be drawn fails alone. It comes back with every start, so a failure of the
 * whole window would lock the user out of the project.
 */
export class TabBoundary extends Component<Props, State> {
  override state: State = {};

  static getDerivedStateFromProps({ tabId }: Props, state: State): State | null {
    return tabId === state.tabId ? null : { tabId, failure: undefined };
  }

  static getDerivedStateFromError(error: unknown): State {
    return { failure: { error } };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    logger.error(LogCategory.APP, "A tab failed: {}\n{}", getErrorMessage(error), componentStack ?? "");
  }

  override render(): ReactNode {
    const { failure } = this.state;
    if (!failure) return this.props.children;
    return <TabFailure error={failure.error} onRetry={() => this.setState({ failure: undefined })} />;
  }
}

function TabFailure({ error, onRetry }: { error: unknown; onRetry(): void }) {
  const { t } = useTranslation();
  return (
    <EmptyState role="alert" title={t("common:errorBoundary.title")} detail={getErrorMessage(error)}>
      <Button onClick={onRetry}>{t("common:buttons.retry")}</Button>
    </EmptyState>
  );
}
