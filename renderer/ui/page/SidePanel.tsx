import { CloseButton } from '@mantine/core';
import { type KeyboardEvent, type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { idOf } from '#core/kit/answers';
import { afterPatience } from '../data/patience';
import { mainPart } from '../data/scrolled';
import { leaveInnerForm } from '../dialogs/innerForm';
import { hasUnsaved, mayLeave } from '../dialogs/unsaved';
import { keepRoom } from './cardRooms';
import { wholeNumbers } from './wholeNumbers';
import './side-panel.css';

interface BesideProps {
  /** The open panel, or nothing. */
  panel: ReactNode;
  /** For a record that needs the page's room: the list stands narrow beside it. */
  wide?: boolean;
  children: ReactNode;
}

/**
 * Beside a record the list is narrower, and what stands above its rows may need another line: the row that was pressed stays
 * under the pointer all the same, or a second press would open its neighbour.
 */
function useRowInPlace(isOpen: boolean) {
  const list = useRef<HTMLDivElement>(null);
  const [pressed, setPressed] = useState<{ isOpen: boolean; row?: Element | null; top: number }>({
    isOpen,
    top: 0,
  });
  if (pressed.isOpen !== isOpen) {
    // It still stands where it was while the page is drawn anew.
    const row = list.current?.querySelector(':is(tbody tr, li):hover');
    setPressed({ isOpen, row, top: row?.getBoundingClientRect().top ?? 0 });
  }
  useLayoutEffect(() => {
    const { row, top } = pressed;
    const page = mainPart();
    const own = list.current;
    if (!page || !own) return;
    own.style.minHeight = '';
    if (!row?.isConnected) return;
    const moved = () => row.getBoundingClientRect().top - top;
    page.scrollTop += moved();
    const rest = moved();
    if (rest < 1) return;
    // A list that fits its page has nowhere to scroll to: it gets just that much room.
    const height = Math.max(own.offsetHeight, page.clientHeight);
    own.style.minHeight = `${height}px`;
    const spare = page.scrollHeight - page.clientHeight - page.scrollTop - rest;
    own.style.minHeight = `${height - spare}px`;
    page.scrollTop += rest;
  }, [pressed]);
  return list;
}

/** A list, and beside it the record that is open: the list stays in use. */
export function WithSidePanel({ panel, wide, children }: BesideProps) {
  const isOpen = Boolean(panel);
  return (
    <div className="ui-beside" data-open={isOpen || undefined} data-wide={wide || undefined}>
      <div ref={useRowInPlace(isOpen)} className="ui-beside-main">
        {children}
      </div>
      {panel}
    </div>
  );
}

interface SidePanelProps {
  title: string;
  /** Under the title: whom it is about. */
  sub?: ReactNode;
  /** Stands in their place, such as a patient's bar; what is below reaches the edges then. */
  head?: ReactNode;
  onClose: () => void;
  /** Stays in sight under what scrolls. */
  foot?: ReactNode;
  children: ReactNode;
}

/**
 * The details of one record beside its list. Give it the record's identifier as `key`: another record is
 * another panel, and nothing typed for the former one stays.
 */
export function SidePanel({ title, sub, head, onClose, foot, children }: SidePanelProps) {
  const panel = useRef<HTMLElement>(null);
  const [opener] = useState(() => document.activeElement);
  useLayoutEffect(() => (panel.current ? keepRoom(panel.current, 'panel') : undefined), []);
  useLayoutEffect(() => {
    const own = panel.current;
    // From its place beside the list to the window's edge: else the buttons at its foot would stand below that.
    const above = (own?.parentElement?.getBoundingClientRect().top ?? 0) + (mainPart()?.scrollTop ?? 0);
    own?.style.setProperty('--ui-above', `${Math.round(above)}px`);
    own?.setAttribute('data-new', '');
    return afterPatience(() => {
      own?.removeAttribute('data-first');
      own?.removeAttribute('data-new');
    });
  }, []);
  useEffect(() => {
    const own = panel.current;
    own?.focus({ preventScroll: true });
    return () => {
      // Somebody who has gone on to another place stays there.
      const isHere = document.activeElement === document.body || own?.contains(document.activeElement);
      if (isHere && opener instanceof HTMLElement) opener.focus({ preventScroll: true });
    };
  }, [opener]);

  useEffect(() => {
    const own = panel.current;
    // A form that closes takes the field with the focus along: the next Escape would not reach the panel.
    const keep = ({ target }: FocusEvent) =>
      queueMicrotask(() => {
        const isGone = target instanceof Element && !target.isConnected;
        if (isGone && document.activeElement === document.body) own?.focus({ preventScroll: true });
      });
    own?.addEventListener('focusout', keep);
    return () => own?.removeEventListener('focusout', keep);
  }, []);

  const onKeyDown = (event: KeyboardEvent) => {
    const target = event.target as HTMLElement;
    // Lists and menus that are open take the key for themselves, and so do dialogs above.
    if (event.key !== 'Escape' || event.defaultPrevented) return;
    if (!panel.current?.contains(target) || target.getAttribute('aria-expanded') === 'true') return;
    if (!leaveInnerForm(panel.current, event.nativeEvent)) onClose();
  };
  return (
    <aside ref={panel} className="ui-panel" aria-label={title} tabIndex={-1} onKeyDown={onKeyDown}>
      {head ? (
        <div className="ui-panel-head">
          {head}
          <CloseButton aria-label="Close" onClick={onClose} />
        </div>
      ) : (
        <header>
          <div>
            <h2>{title}</h2>
            {sub && <p>{wholeNumbers(sub)}</p>}
          </div>
          <CloseButton aria-label="Close" onClick={onClose} />
        </header>
      )}
      <div className="ui-panel-body" data-flush={Boolean(head) || undefined}>
        {children}
      </div>
      {foot && <footer>{foot}</footer>}
    </aside>
  );
}

/** The list beside a panel, such as a register: what is shown of it, and what it was narrowed by. */
interface ListBeside<Row> {
  rows: readonly Row[];
  search?: string;
  filters?: unknown;
  loaded?: { loading: boolean; loadedAt: number };
}

/** Closes a record that a search or a filter has taken from the list: who looks for somebody else means them. */
function useSought<Row>(
  list: ListBeside<Row> | undefined,
  open: Row | undefined,
  { keyOf, close }: { keyOf: (row: Row) => string; close: () => void },
) {
  const narrowed = JSON.stringify([list?.search, list?.filters]);
  const loadedAt = list?.loaded?.loadedAt;
  const seen = useRef({ open, narrowed, loadedAt });
  const isShown = open !== undefined && list?.rows.some(row => keyOf(row) === keyOf(open));
  useEffect(() => {
    const before = seen.current;
    // A step may move a record out of its list, which is no reason to take it away from whoever took the step.
    const isNew = before.open !== open || (isShown && before.loadedAt !== loadedAt);
    if (isNew) seen.current = { open, narrowed, loadedAt };
    else if (list && open !== undefined && !isShown && !list.loaded?.loading)
      if (before.narrowed !== narrowed && !hasUnsaved()) close();
  });
}

/**
 * Which record is open beside a list. Opening another one or closing asks where something typed would be lost. Given
 * the list, it closes once a search or a filter leaves the record out.
 */
export function useSidePanel<Row>(list?: ListBeside<Row>, keyOf: (row: Row) => string = idOf) {
  const [open, setOpen] = useState<Row>();
  const latest = useRef(open);
  useEffect(() => {
    latest.current = open;
  });
  const isOpen = (row: Row) => latest.current !== undefined && keyOf(latest.current) === keyOf(row);
  useSought(list, open, { keyOf, close: () => setOpen(undefined) });
  const go = async (row: Row | undefined) => {
    if (await mayLeave()) setOpen(row);
  };
  return {
    open,
    show: (row: Row) => void go(row),
    /** The record as a save has left it. Whoever has opened another one meanwhile keeps that. */
    renew: (row: Row) => isOpen(row) && setOpen(row),
    /** Of the record for which it was drawn: a save that ends later closes no other one. */
    close: () => {
      if (open === undefined || isOpen(open)) void go(undefined);
    },
  };
}
