/*
 * Shows the dispensing queue beside one open prescription and decides which one that is. The open
 * id comes from outside and is looked up in the rows; when it is gone, a successor is chosen and
 * reported back through onOpen, so parent and bench settle on the same id. Refs remember who stood
 * before the open prescription and let the one keyboard listener reach the newest position. The
 * prescription itself, the queue list and the notice about what was just dispensed all work from
 * the same dispensing state and rows.
 */
import { Button } from '@mantine/core';
import { memo, type ReactNode, useDeferredValue, useEffect, useRef, useState } from 'react';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { Loaded } from '#ui/data/Loaded';
import { useJustChanged } from '#ui/data/useJustChanged';
import { patientAge } from '#ui/people/patientFacts';
import { patientSex } from '#ui/people/patientIdentity';
import { SteadyList } from '#ui/table/SteadyList';
import { isContraindicated } from '../prescriptions/cdsAlertTier';
import { durationText, waitedMinutes } from '../prescriptions/prescriptionWords';
import type { PrescriptionActions } from '../prescriptions/usePrescriptionActions';
import type { PharmacyPrescriptionRow } from '../services/prescriptionRows';
import type { RecalledStockKeys } from '../services/recalledStock';
import { BenchPrescription } from './BenchPrescription';
import { EmptyQueue } from './EmptyQueue';
import { JustDispensedNotice } from './JustDispensedNotice';
import { QueueMarks } from './QueueMarks';
import type { Dispensing } from './useDispense';
import type { QueueState } from './useDispensingQueue';
import type { QueueSteps } from './useQueueSteps';

type Row = PharmacyPrescriptionRow;

interface BenchProps {
  state: QueueState;
  user: StoredSessionUser;
  dispensing: Dispensing;
  steps: QueueSteps;
  decisions: PrescriptionActions;
  filters: ReactNode;
  /**
   * May name a prescription that has already left the rows; the bench then picks another and
   * reports it through onOpen.
   */
  openId: string;
  onOpen: (id: string) => void;
}

/**
 * Radios and checkboxes count as typing too, since they match "input": while one has the focus,
 * the shortcuts of the bench stay silent.
 */
const isTyping = (target: EventTarget | null) =>
  target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea, select'));

/** The next patient stands there when the answer has come, and nobody dispenses for them before having read the name. */
const IMPATIENT_MS = 2000;

/** One prescription after the other, with the queue beside it. */
export function Bench({ state, user, dispensing, steps, decisions, filters, openId, onOpen }: BenchProps) {
  const { rows, recalls, queue, marks, asked } = state;
  // Remembers the open prescription, the ids that stood before it, and the search they belong to.
  // It is a ref because writing it must not draw the bench again.
  const passed = useRef<{ openId?: string; ids: readonly string[]; asked: string }>({ ids: [], asked });
  const found = rows.findIndex(row => row.id === openId);
  // What was dispensed leaves the queue: whoever was not passed over comes, first those who came before it meanwhile.
  // A search begins anew.
  const following =
    passed.current.asked === asked ? rows.findIndex(row => !passed.current.ids.includes(row.id)) : 0;
  // With A, B, C, D in the queue and C open, A and B are the passed ids. Once C is gone, D comes
  // next; had X arrived at the front meanwhile, X would come first. If D was open and goes,
  // everyone left was passed over, so the last row, C, is taken. An empty queue gives 0 and no
  // current row.
  const at = found >= 0 ? found : following >= 0 ? following : Math.max(0, rows.length - 1);
  const current = rows[at];
  const currentId = current?.id;
  // Reports the chosen successor to the parent. Without this openId would go on naming a
  // prescription that has left, and the choice would be made anew with each change of the rows.
  useEffect(() => {
    // Whoever stands there stays, also when somebody more urgent comes before them.
    if (currentId && currentId !== openId) onOpen(currentId);
  }, [currentId, openId, onOpen]);
  // A second press was meant for the prescription that has just gone: impatient, it comes later than that of a double click.
  const justCame = useJustChanged(current?.id ?? '', dispensing.just && IMPATIENT_MS);
  const bench = useRef<HTMLDivElement>(null);
  // An index outside the rows does nothing, so the arrow keys need no check at either end of the
  // queue. Skip wraps round before it calls this: with five rows, index 4 leads to 0.
  const go = (next: number) => {
    const row = rows[next];
    if (row) onOpen(row.id);
  };
  // The key listener is registered once and would otherwise keep the position and rows of the
  // first drawing.
  const latest = useRef({ at, go });
  // Has no dependency list on purpose: it runs after each drawing, so the refs match what is on
  // the screen.
  useEffect(() => {
    const isFoundAnew = passed.current.asked !== asked && !queue.former;
    // The passed ids are renewed when another prescription becomes current, or when a new search
    // shows its rows and queue.former is no longer set. A plain reload leaves them alone;
    // otherwise somebody who arrived in front of the open prescription would count as passed over
    // and be missed.
    if (passed.current.openId !== currentId || isFoundAnew)
      passed.current = { openId: currentId, ids: rows.slice(0, at).map(({ id }) => id), asked };
    latest.current = { at, go };
  });
  useEffect(() => {
    // Whoever came with the mouse steps through the queue with the arrows, and no longer through the views.
    const active = document.activeElement;
    // A radio that got its focus from the keyboard keeps it, because there the arrows are expected
    // to move between the options.
    if (active instanceof HTMLInputElement && active.type === 'radio' && !active.matches(':focus-visible'))
      active.blur();
  }, []);
  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      if (isTyping(event.target) || event.ctrlKey || event.metaKey || event.altKey) return;
      // While a modal dialog is open the queue must not move on behind it.
      if (document.querySelector('[aria-modal="true"]')) return;
      const { at: now, go: open } = latest.current;
      if (event.key === 'ArrowRight') open(now + 1);
      else if (event.key === 'ArrowLeft') open(now - 1);
      else if (event.key.toLowerCase() === 'q') {
        // Keeps the letter itself from being typed into the quantity that is selected next, which
        // is the first one on the bench.
        event.preventDefault();
        bench.current?.querySelector<HTMLInputElement>('.dq-amount input')?.select();
      }
    };
    window.addEventListener('keydown', onKey);
    return () => window.removeEventListener('keydown', onKey);
  }, []);

  return (
    <div className="dq-bench" ref={bench}>
      <section className="dq-card" aria-label="Queue">
        <div className="dq-tools">{filters}</div>
        <div className="dq-rows">
          <Loaded from={queue} also={marks} failed="The queue could not be loaded.">
            {() => <QueueRows rows={rows} recalls={recalls} currentId={current?.id} onOpen={onOpen} />}
          </Loaded>
        </div>
        {dispensing.just && (
          <JustDispensedNotice user={user} of={dispensing.just} onClose={dispensing.closeJust} />
        )}
        {rows.length > 0 && (
          <div className="dq-steps">
            <Button size="xs" variant="subtle" disabled={at === 0} onClick={() => go(at - 1)}>
              ← Prev
            </Button>
            <span>
              {at + 1} of {rows.length}
            </span>
            <Button size="xs" variant="subtle" disabled={at === rows.length - 1} onClick={() => go(at + 1)}>
              Next →
            </Button>
          </div>
        )}
      </section>
      {current ? (
        <BenchPrescription
          key={current.id}
          row={current}
          recalls={recalls}
          dispensing={dispensing}
          steps={steps}
          decisions={decisions}
          justCame={justCame}
          onSkip={rows.length > 1 ? () => go((at + 1) % rows.length) : undefined}
        />
      ) : (
        <section className="dq-card" aria-label="Prescription">
          {queue.data && <EmptyQueue isSearching={state.isSearching} />}
        </section>
      )}
    </div>
  );
}

interface QueueRowsProps {
  rows: readonly Row[];
  recalls: RecalledStockKeys;
  currentId: string | undefined;
  onOpen: (id: string) => void;
}

/** As many as are seen at once; the others follow while the person reads. */
const FIRST = 24;

function QueueRows({ rows, recalls, currentId, onOpen }: QueueRowsProps) {
  // Taken once when the list appears and never renewed, so the comparison below can tell by
  // identity whether the short list is still what is drawn.
  const [first] = useState(() => rows.slice(0, FIRST));
  // The first drawing uses the short list and React adds the rest in a later, less urgent one: of
  // 60 rows, 24 appear at once and then all 60. With 24 or fewer, nothing is announced as growing.
  const drawn = useDeferredValue(rows, first);
  return (
    <SteadyList as="div" growing={drawn === first && rows.length > FIRST}>
      {drawn.map(row => (
        <QueueEntry
          key={row.id}
          row={row}
          critical={isContraindicated(row)}
          recalls={recalls}
          current={row.id === currentId}
          onOpen={onOpen}
        />
      ))}
    </SteadyList>
  );
}

interface QueueEntryProps {
  row: Row;
  critical: boolean;
  recalls: RecalledStockKeys;
  current: boolean;
  onOpen: (id: string) => void;
}

/**
 * Memoised, and given plain booleans instead of the open id: when the selection moves, only the
 * entry that loses it and the one that gains it are drawn again, as long as row, recalls and
 * onOpen stay the same objects.
 */
const QueueEntry = memo(function QueueEntry({ row, critical, recalls, current, onOpen }: QueueEntryProps) {
  // The first medicine is not counted: three lines give "+ 2 more", a single line gives nothing.
  const more = row.lines.length - 1;
  return (
    <button
      type="button"
      className="dq-row"
      data-edge={critical || undefined}
      aria-current={current || undefined}
      onClick={() => onOpen(row.id)}
    >
      <span className="dq-line">
        <span className="dq-name">{row.patient}</span>
        <span className="dq-quiet" data-late={row.isOverdue || undefined}>
          {durationText(waitedMinutes(row))}
        </span>
      </span>
      <span className="dq-line dq-quiet">
        <span>{[patientSex(row.person), patientAge(row.person)].filter(Boolean).join(' · ')}</span>
        <span>
          {row.department} · {row.rxId}
        </span>
      </span>
      <span className="dq-line">
        {row.medications}
        {more > 0 && <span className="dq-quiet">+ {more} more</span>}
      </span>
      <span className="dq-marks">
        <QueueMarks of={row} recalls={recalls} />
      </span>
    </button>
  );
});
