/*
 * Draws the left column with its entries, the person card and the buttons for settings and logout.
 * It decides nothing about navigation: the highlighted entry and the folded state come in as
 * props, and presses go out through the callbacks. The one state it keeps is whether the logout
 * question is open. Folding changes how each entry is drawn and is also what brings the tooltips.
 */
import { Tooltip, UnstyledButton } from '@mantine/core';
import { IconLayoutSidebarLeftCollapse, IconLayoutSidebarLeftExpand } from '@tabler/icons-react';
import { type ReactNode, type Ref, type UIEventHandler, useState } from 'react';
import { nameInitials } from '#core/display/names';
import { apiErrorMessage } from '#core/kit/errors';
import logo from '../assets/images/logos/logo.png';
import { Toast } from '../feedback/Toast';
import { Breakable } from '../page/Breakable';
import { StoredAvatar } from '../people/StoredAvatar';
import type { EntryIcon } from './areaViews';
import { badgeText } from './badges';
import { ShellIcon } from './icon';
import { LogoutConfirmModal } from './LogoutConfirmModal';
import './shell.css';

interface EntryBadge {
  /**
   * A count for which `badgeText` gives no text is not drawn.
   */
  count: number;
  /** What is counted: "3 new tasks". */
  title?: string;
  critical?: boolean;
}

export interface SidebarEntry {
  /**
   * Serves as the React key too, so it must be unique within the list.
   */
  id: string;
  /**
   * Anything other than a string marks the row as tall for the stylesheet.
   */
  label: ReactNode;
  /** The whole name, for the tooltip of a folded sidebar. */
  name: string;
  /**
   * Takes three forms: a component is drawn as it is, a text names a file for `ShellIcon`, and an
   * empty text means there is no icon, so initials or a dot stand in its place.
   */
  icon: EntryIcon;
  sub?: boolean;
  badges?: EntryBadge[];
}

export interface SidebarPerson {
  name: string;
  line?: string;
  avatar?: string;
  presence: 'online' | 'offline' | 'syncing' | 'signedIn';
  onOpen?: () => void;
}

interface SidebarProps {
  entries: SidebarEntry[];
  /**
   * An id that matches no entry highlights none.
   */
  active: string;
  onChoose: (id: string) => void;
  person: SidebarPerson;
  settingsActive: boolean;
  onSettings: () => void;
  /** Called once the person has confirmed it. */
  onLogout: () => Promise<void> | void;
  folded: boolean;
  animated: boolean;
  /**
   * Left out, there is no fold button, and the sidebar stays as `folded` says.
   */
  onFold?: () => void;
  /**
   * Goes to the scrolling list of entries, as `onScroll` does, and not to the sidebar around it.
   */
  listRef?: Ref<HTMLElement>;
  onScroll?: UIEventHandler<HTMLElement>;
}

/**
 * The mark on the avatar has no text of its own, so these words are its label and tooltip.
 */
const PRESENCE = { online: 'Online', offline: 'Offline', syncing: 'Syncing', signedIn: 'Signed in' };

/** The left side of every dashboard: product, navigation, and the signed-in person. */
export function Sidebar(props: SidebarProps) {
  const { folded } = props;
  const [leaving, setLeaving] = useState(false);
  const foldLabel = folded ? 'Expand sidebar' : 'Collapse sidebar';
  // The question closes before the logout starts, so a failure is told in a toast and not in the
  // dialog.
  const leave = async () => {
    setLeaving(false);
    try {
      // The await inside the try catches a rejected promise as well as an error thrown at once.
      await props.onLogout();
    } catch (error) {
      Toast.error(apiErrorMessage(error, 'You could not be signed out.'));
    }
  };

  // React writes a false data attribute out as the text "false", which a selector such as
  // `[data-folded]` would still match. Undefined leaves the attribute away.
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
          <UnstyledButton
            className="sh-square"
            title={foldLabel}
            aria-label={foldLabel}
            aria-expanded={!folded}
            onClick={props.onFold}
          >
            {folded ? <IconLayoutSidebarLeftExpand size={18} /> : <IconLayoutSidebarLeftCollapse size={18} />}
          </UnstyledButton>
        )}
      </div>

      <nav className="sh-nav" aria-label="Main" ref={props.listRef} onScroll={props.onScroll}>
        {props.entries.map(entry => (
          <Entry
            key={entry.id}
            entry={entry}
            active={entry.id === props.active}
            folded={folded}
            onChoose={props.onChoose}
          />
        ))}
      </nav>

      <div className="sh-foot">
        <Person {...props.person} />
        <UnstyledButton
          className="sh-square"
          title="Settings"
          aria-current={props.settingsActive ? 'page' : undefined}
          onClick={props.onSettings}
        >
          <ShellIcon file="frame.svg" label="Settings" />
        </UnstyledButton>
        <UnstyledButton className="sh-square" title="Logout" onClick={() => setLeaving(true)}>
          <ShellIcon file="frame-1.svg" label="Logout" />
        </UnstyledButton>
      </div>
      <LogoutConfirmModal isOpen={leaving} onCancel={() => setLeaving(false)} onConfirm={leave} />
    </aside>
  );
}

interface EntryProps {
  entry: SidebarEntry;
  active: boolean;
  folded: boolean;
  onChoose: (id: string) => void;
}

function Entry({ entry, active, folded, onChoose }: EntryProps) {
  // Filtered once for both uses, so the tooltip never tells of a badge that the row does not show.
  const badges = entry.badges?.filter(badge => badgeText(badge.count)) ?? [];
  // The capital is needed: JSX takes a lower-case name for an HTML tag.
  const { icon: Icon } = entry;
  // `event.detail` counts the presses in quick succession: the first of a double click has 1 and
  // goes through, the second has 2 and is dropped, and a press by keyboard has 0 and goes through
  // as well. An entry with `sub` shows a dot while the sidebar is open; folded, it shows its own
  // icon if it has one, since the dots could not be told apart.
  const button = (
    <UnstyledButton
      className="sh-entry"
      data-sub={entry.sub || undefined}
      data-view={entry.id}
      data-tall={typeof entry.label !== 'string' || undefined}
      aria-current={active ? 'page' : undefined}
      onClick={event => {
        // The screens of a department unfold with the first press, and another entry stands under the second.
        if (event.detail < 2) onChoose(entry.id);
      }}
    >
      {entry.sub && (!folded || Icon === '') ? (
        <span className="sh-dot" />
      ) : Icon === '' ? (
        <span className="sh-letters" aria-hidden>
          {nameInitials(entry.name)}
        </span>
      ) : typeof Icon === 'string' ? (
        <ShellIcon file={Icon} />
      ) : (
        <Icon size={20} stroke={1.7} aria-hidden />
      )}
      <span className="sh-entry-label">{entry.label}</span>
      {badges.map(({ count, title, critical }) => (
        <span
          className="sh-badge"
          key={title ?? count}
          title={title}
          data-critical={critical || undefined}
          role="img"
          aria-label={title ?? badgeText(count)}
        >
          {badgeText(count)}
        </span>
      ))}
    </UnstyledButton>
  );
  // Each screen brings a sidebar of its own: twenty tooltips that never show would slow every change.
  if (!folded) return button;
  // Folded, an entry is known by this text: `Patients` with a task badge reads "Patients · 3 new
  // tasks". A badge without a title adds its bare number.
  const told = [entry.name, ...badges.map(badge => badge.title ?? badgeText(badge.count))];
  // Opens on keyboard focus as well as under the pointer, but not on touch.
  return (
    <Tooltip
      label={told.join(' · ')}
      position="right"
      openDelay={0}
      events={{ hover: true, focus: true, touch: false }}
    >
      {button}
    </Tooltip>
  );
}

/**
 * The same card is wrapped in one of two ways, depending on whether there is a profile to open.
 */
function Person({ name, line, avatar, presence, onOpen }: SidebarPerson) {
  const card = (
    <>
      <span className="sh-avatar">
        <StoredAvatar src={avatar} name={name} size={34} />
        <span
          className="sh-presence"
          data-state={presence}
          role="img"
          aria-label={PRESENCE[presence]}
          title={PRESENCE[presence]}
        />
      </span>
      <span className="sh-person-text">
        <strong>{name}</strong>
        {line && (
          <small>
            <Breakable before={/(?=@)/}>{line}</Breakable>
          </small>
        )}
      </span>
    </>
  );
  // A plain box is no stop for the keyboard. Its tooltip gives name and line in full, and leaves
  // no blank row when `line` is missing.
  if (!onOpen) {
    return (
      <div className="sh-person" title={[name, line].filter(Boolean).join('\n')}>
        {card}
      </div>
    );
  }
  // Here the tooltip says what a press does, in place of the name.
  return (
    <UnstyledButton className="sh-person" title="View profile" onClick={onOpen}>
      {card}
    </UnstyledButton>
  );
}
