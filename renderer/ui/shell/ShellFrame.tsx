import { UnstyledButton } from '@mantine/core';
import { IconMessages } from '@tabler/icons-react';
import { Fragment, type ReactNode } from 'react';
import { badgeText } from './badges';
import { RefusedWrites } from './RefusedWrites';
import './shell.css';

interface ShellFrameProps {
  sidebar: ReactNode;
  /** Where the user is, from the facility to the page; the last one is the page. */
  breadcrumb: ReactNode[];
  actions: ReactNode;
  above?: ReactNode;
  banner?: ReactNode;
  className?: string;
  children: ReactNode;
}

/** Sidebar, header and content, the same for every dashboard. */
export function ShellFrame(props: ShellFrameProps) {
  const last = props.breadcrumb.length - 1;
  return (
    <div className={`sh-frame ${props.className ?? ''}`}>
      {props.sidebar}
      <div className="sh-main">
        {props.above}
        <header className="sh-header">
          <nav className="sh-crumbs" aria-label="Breadcrumb">
            {props.breadcrumb.map((item, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a breadcrumb is its places in order
              <Fragment key={index}>
                {index > 0 && (
                  <span className="sh-slash" aria-hidden="true">
                    /
                  </span>
                )}
                <span className="sh-crumb" aria-current={index === last ? 'page' : undefined}>
                  {item}
                </span>
              </Fragment>
            ))}
          </nav>
          <div className="sh-actions">
            <RefusedWrites />
            {props.actions}
          </div>
        </header>
        <main className="sh-content" data-shell-main tabIndex={-1}>
          {props.banner}
          {props.children}
        </main>
      </div>
    </div>
  );
}

/** The way to the messages, with the number of unread ones. */
export function ChatButton({
  active,
  unread,
  onOpen,
}: {
  active: boolean;
  unread: number;
  onOpen: () => void;
}) {
  const text = badgeText(unread);
  return (
    <UnstyledButton
      className="sh-round"
      title="Messages"
      aria-label={text ? `Messages, ${text} unread` : 'Messages'}
      aria-current={active ? 'page' : undefined}
      onClick={onOpen}
    >
      <IconMessages size={20} />
      {text && <span className="sh-corner-badge">{text}</span>}
    </UnstyledButton>
  );
}
