import { Component, type ErrorInfo, type ReactNode } from 'react';
import { appInfo } from '@/platform/appInfo';
import { copyText } from '@/platform/clipboard';
import { reportLog } from '@/service/logReporter';
import { DELIVERY_VERSION, OTA_VERSION_SUFFIX } from '@/service/settings';
import { CrashScreen } from './CrashScreen';
import { crashDiagnostics } from './crashDiagnostics';

export interface ErrorBoundaryProps {
  children?: ReactNode;
  /** Shown instead of the crash screen. */
  fallback?: ReactNode;
}

export interface ErrorBoundaryState {
  hasError: boolean;
  error: Error | null;
  info: ErrorInfo | null;
  copied: boolean;
}

const initialState: ErrorBoundaryState = {
  hasError: false,
  error: null,
  info: null,
  copied: false,
};

/** Any value can be thrown, but the crash screen and the log need an `Error`. */
const toError = (thrown: unknown): Error =>
  thrown instanceof Error ? thrown : new Error(thrown == null ? '' : String(thrown));

export class ErrorBoundary extends Component<ErrorBoundaryProps, ErrorBoundaryState> {
  override state = initialState;

  static getDerivedStateFromError(thrown: unknown): Partial<ErrorBoundaryState> {
    return { hasError: true, error: toError(thrown) };
  }

  override componentDidCatch(thrown: unknown, info: ErrorInfo): void {
    const error = toError(thrown);
    this.setState({ info });
    console.error('[ErrorBoundary]', error, info.componentStack);
    reportLog({
      level: 'error',
      errorMessage: error.message,
      errorStack: error.stack,
      metadata: { name: error.name, componentStack: info.componentStack },
    });
  }

  private copyDetails = async (): Promise<void> => {
    const { error, info } = this.state;
    const build = {
      version: appInfo.version,
      deliveryVersion: DELIVERY_VERSION,
      otaSuffix: OTA_VERSION_SUFFIX,
    };
    try {
      await copyText(crashDiagnostics(error, info?.componentStack, build));
    } catch {
      return;
    }
    // The person may have pressed "Try Again" before the text was copied.
    if (this.state.error === error) this.setState({ copied: true });
  };

  override render(): ReactNode {
    const { hasError, error, info, copied } = this.state;
    if (!hasError) return this.props.children;
    if (this.props.fallback !== undefined) return this.props.fallback;
    return (
      <CrashScreen
        error={error}
        componentStack={info?.componentStack}
        copied={copied}
        onCopy={this.copyDetails}
        onRetry={() => this.setState(initialState)}
      />
    );
  }
}
