import { Component, type ReactNode } from "react";
import { errorText } from "../core/backend";
import { Button, Notice } from "../ui";

interface GuardProps {
  title?: string;
  /** In place of the notice. */
  instead?(error: string, retry: () => void): ReactNode;
  children: ReactNode;
}

/** What fails while it is drawn says so, and leaves the rest standing. */
export class Guard extends Component<GuardProps, { error?: string }> {
  state: { error?: string } = {};
  static getDerivedStateFromError = (error: unknown) => ({ error: errorText(error) });

  render() {
    const { title, instead, children } = this.props;
    const { error } = this.state;
    if (error === undefined) return children;
    const retry = () => this.setState({ error: undefined });
    if (instead) return instead(error, retry);
    return (
      <Notice
        tone="danger"
        title={title}
        actions={
          <Button size="sm" variant="secondary" onClick={retry}>
            Reintentar
          </Button>
        }
      >
        {error}
      </Notice>
    );
  }
}
