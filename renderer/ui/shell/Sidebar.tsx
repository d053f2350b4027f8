import { Tooltip, UnstyledButton } from '@mantine/core';
import { IconLayoutSidebarLeftCollapse, IconLayoutSidebarLeftExpand } from '@tabler/icons-react';
import type { ReactNode, Ref, UIEventHandler } from 'react';
import logo from '../assets/images/logos/logo.png';
import { StoredAvatar } from '../people/StoredAvatar';
import { badgeText } from './badges';
import { ShellIcon } from './icon';
import './shell.css';

export interface SidebarEntry {
  id: string;
  label: ReactNode;
  /** The whole name, for the tooltip of a folded sidebar and for assistive technology. */
  name: string;
  icon: string;
  sub?: boolean;
  badges?: { count: number; title?: string }[];
}

export interface SidebarPerson {
  name: string;
  line?: string;
  avatar?: string;
  presence: 'online' | 'offline' | 'syncing';
  onOpen?: () => void;
}

interface SidebarProps {
  entries: SidebarEntry[];
  active: string;
  onChoose: (id: string) => void;
  person: SidebarPerson;
  settingsActive: boolean;
  onSettings: () => void;
  onLogout: () => void;
  folded: boolean;
  animated: boolean;
  onFold?: () => void;
  listRef?: Ref<HTMLElement>;
  onScroll?: UIEventHandler<HTMLElement>;
}

const PRESENCE = { online: 'Online', offline: 'Offline', syncing: 'Syncing' };

/** The left side of every dashboard: product, navigation, and the signed-in person. */
export function Sidebar(props: SidebarProps) {
  const { folded, person } = props;
  const foldLabel = folded ? 'Expand sidebar' : 'Collapse sidebar';
  const card = (
    <>
      <span className="sh-avatar">
        <StoredAvatar src={person.avatar} name={person.name} size={36} />
        <span className="sh-presence" data-state={person.presence} title={PRESENCE[person.presence]} />
      </span>
      <span className="sh-person-text">
        <strong>{person.name}</strong>
        {person.line && <small>{person.line}</small>}
      </span>
    </>
  );

  return (
    <aside
      className="sh-sidebar"
      data-folded={folded || undefined}
      data-animated={props.animated || undefined}
    >
      <div className="sh-brand">
        <img src={logo} alt="Velto" width={26} height={26} />
        <span className="sh-brand-text">
          <strong>VELTO</strong>
          <small>Digital Health</small>
        </span>
        {props.onFold && (
          <Tooltip label={foldLabel} position="right">
            <UnstyledButton
              className="sh-square"
              aria-label={foldLabel}
              aria-expanded={!folded}
              onClick={props.onFold}
            >
              {folded ? (
                <IconLayoutSidebarLeftExpand size={18} />
              ) : (
                <IconLayoutSidebarLeftCollapse size={18} />
              )}
            </UnstyledButton>
          </Tooltip>
        )}
      </div>

      <nav className="sh-nav" aria-label="Main" ref={props.listRef} onScroll={props.onScroll}>
        {props.entries.map(entry => {
          const button = (
            <UnstyledButton
              key={entry.id}
              className="sh-entry"
              data-sub={entry.sub || undefined}
              aria-current={entry.id === props.active ? 'page' : undefined}
              aria-label={entry.name}
              onClick={() => props.onChoose(entry.id)}
            >
              {entry.sub ? <span className="sh-dot" /> : <ShellIcon file={entry.icon} />}
              <span className="sh-entry-label">{entry.label}</span>
              {entry.badges?.map(
                badge =>
                  badgeText(badge.count) && (
                    <span className="sh-badge" key={badge.title ?? badge.count} title={badge.title}>
                      {badgeText(badge.count)}
                    </span>
                  ),
              )}
            </UnstyledButton>
          );
          // Each screen brings a sidebar of its own: twenty tooltips that never show would slow every change.
          return folded ? (
            <Tooltip key={entry.id} label={entry.name} position="right">
              {button}
            </Tooltip>
          ) : (
            button
          );
        })}
      </nav>

      <div className="sh-foot">
        {person.onOpen ? (
          <UnstyledButton className="sh-person" title="View profile" onClick={person.onOpen}>
            {card}
          </UnstyledButton>
        ) : (
          <div className="sh-person">{card}</div>
        )}
        <div className="sh-foot-buttons">
          <UnstyledButton
            className="sh-square"
            title="Settings"
            aria-current={props.settingsActive ? 'page' : undefined}
            onClick={props.onSettings}
          >
            <ShellIcon file="frame.svg" label="Settings" />
          </UnstyledButton>
          <UnstyledButton className="sh-square" title="Logout" onClick={props.onLogout}>
            <ShellIcon file="frame-1.svg" label="Logout" />
          </UnstyledButton>
        </div>
      </div>
    </aside>
  );
}
