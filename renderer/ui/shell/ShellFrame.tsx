import { UnstyledButton } from '@mantine/core';
import { IconMessages } from '@tabler/icons-react';
import { Fragment, type ReactNode, useEffect, useRef } from 'react';
import type { SyncSource } from '#core/offline/store';
import { keepRowsStill } from '../data/keepRowsStill';
import { followPreferences } from '../settings/followPreferences';
import { SupportButton } from '../support-chat/SupportButton';
import { badgeText } from './badges';
import { FrameUnderBar } from './OfflineBar';
import { OthersWork } from './OthersWork';
import { RefusedWrites } from './RefusedWrites';
import './shell.css';

interface ShellFrameProps {
  sidebar: ReactNode;
  /** Where the user is, from the facility to the page; the last one is the page. */
  breadcrumb: string[];
  /** After the first place: what kind of facility it is. */
  placeMark?: ReactNode;
  actions: ReactNode;
  above?: ReactNode;
  banner?: ReactNode;
  className?: string;
  /** The server that this dashboard works with; that of the health records when left out. */
  source?: SyncSource;
  children: ReactNode;
}

/** Sidebar, header and content, the same for every dashboard. */
export function ShellFrame(props: ShellFrameProps) {
  const last = props.breadcrumb.length - 1;
  const main = useRef<HTMLElement>(null);
  const goToContent = () => main.current?.focus({ preventScroll: true });
  const place = props.breadcrumb.join('/');
  // biome-ignore lint/correctness/useExhaustiveDependencies: at each place anew
  useEffect(() => {
    // What led to another place, or to a frame of its own, is gone by now, and the keyboard's place with it.
    if (document.activeElement === document.body) main.current?.focus({ preventScroll: true });
  }, [place]);
  useEffect(followPreferences);
  useEffect(keepRowsStill, []);
  return (
    <FrameUnderBar source={props.source}>
      <div className={`sh-frame ${props.className ?? ''}`}>
        <UnstyledButton className="sh-skip" onClick={goToContent}>
          Skip to content
        </UnstyledButton>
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
                  <span className="sh-crumb" title={item} aria-current={index === last ? 'page' : undefined}>
                    {item}
                  </span>
                  {index === 0 && props.placeMark}
                </Fragment>
              ))}
            </nav>
            <div className="sh-actions">
              <RefusedWrites />
              <OthersWork />
              {props.actions}
              <SupportButton />
            </div>
          </header>
          <main ref={main} className="sh-content" data-shell-main tabIndex={-1}>
            {props.banner}
            {props.children}
          </main>
        </div>
      </div>
    </FrameUnderBar>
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
