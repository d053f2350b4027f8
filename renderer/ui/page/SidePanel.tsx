import { CloseButton } from '@mantine/core';
import { type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { mayLeave } from '../dialogs/unsaved';
import './side-panel.css';

interface BesideProps {
  /** The open panel, or nothing. */
  panel: ReactNode;
  children: ReactNode;
}

/** A list, and beside it the record that is open: the list stays in use. */
export function WithSidePanel({ panel, children }: BesideProps) {
  return (
    <div className="ui-beside" data-open={Boolean(panel) || undefined}>
      <div className="ui-beside-main">{children}</div>
      {panel}
    </div>
  );
}

interface SidePanelProps {
  title: string;
  /** Under the title: whom it is about. */
  sub?: ReactNode;
  onClose: () => void;
  /** Stays in sight under what scrolls. */
  foot?: ReactNode;
  children: ReactNode;
}

/**
 * The details of one record beside its list. Give it the record's identifier as `key`: another record is
 * another panel, and nothing typed for the former one stays.
 */
export function SidePanel({ title, sub, onClose, foot, children }: SidePanelProps) {
  const panel = useRef<HTMLElement>(null);
  const [opener] = useState(() => document.activeElement);
  useEffect(() => {
    const own = panel.current;
    own?.focus({ preventScroll: true });
    return () => {
      // Somebody who has gone on to another place stays there.
      const isHere = document.activeElement === document.body || own?.contains(document.activeElement);
      if (isHere && opener instanceof HTMLElement) opener.focus({ preventScroll: true });
    };
  }, [opener]);

  const onKeyDown = (event: KeyboardEvent) => {
    const target = event.target as HTMLElement;
    // Lists and menus that are open take the key for themselves, and so do dialogs above.
    if (event.key !== 'Escape' || event.defaultPrevented) return;
    if (!panel.current?.contains(target) || target.getAttribute('aria-expanded') === 'true') return;
    onClose();
  };
  return (
    <aside ref={panel} className="ui-panel" aria-label={title} tabIndex={-1} onKeyDown={onKeyDown}>
      <header>
        <div>
          <h2>{title}</h2>
          {sub && <p>{sub}</p>}
        </div>
        <CloseButton aria-label="Close" onClick={onClose} />
      </header>
      <div className="ui-panel-body">{children}</div>
      {foot && <footer>{foot}</footer>}
    </aside>
  );
}

/** Which record is open beside a list. Opening another one or closing asks where something typed would be lost. */
export function useSidePanel<Row>() {
  const [open, setOpen] = useState<Row>();
  const go = async (row: Row | undefined) => {
    if (await mayLeave()) setOpen(row);
  };
  return { open, show: (row: Row) => void go(row), close: () => void go(undefined) };
}
