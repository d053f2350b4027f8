/*
 * Collects a six-site gum charting tooth by tooth and sends it as one record. Cell edits from the
 * rows pass through a single change callback into a sparse grid keyed by tooth number. The grid
 * and the notes together are the unsaved work: they switch on the leave guard and are kept under a
 * place name, from which the form starts again when it is next mounted. On saving, chartingOf
 * turns the grid into measurements or names a problem, and a problem stops the request before it
 * is sent.
 */
import { Button, Group, Text, Textarea } from '@mantine/core';
import { memo, useCallback, useState } from 'react';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { idOf } from '#core/kit/answers';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import type { LoadedState } from '#ui/data/useLoaded';
import { LEAVES_FORM } from '#ui/dialogs/innerForm';
import { keptTyping, useKeptTyping } from '#ui/dialogs/keptTyping';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { SmallNumber } from '#ui/inputs/SmallNumber';
import { isHeldBack } from '#ui/inputs/typedEntry';
import { PageCard } from '#ui/page/PageCard';
import {
  chartingOf,
  DEEPEST,
  EMPTY_ROW,
  type Grade,
  type GumGrid,
  type GumRow,
  MOST_RECESSION,
  OHIS_TEETH,
  SITES,
} from './periodontalRules';

interface PeriodontalCaptureProps {
  departmentId: string;
  enrolmentId: string;
  teeth: readonly number[];
  reload: readonly LoadedState<unknown>[];
  onClose: () => void;
  onSaved: (id: string) => void;
}

/**
 * The shape in which unfinished work is kept and read back, so the reading and the writing side
 * have to change together.
 */
interface Typed {
  grid: GumGrid;
  notes: string;
}

/** The gums of a whole mouth, tooth by tooth; half an hour of work that outlives the end of a session. */
export function PeriodontalCapture(props: PeriodontalCaptureProps) {
  const { departmentId, enrolmentId, reload, onClose, onSaved } = props;
  // The chart goes on changing: a row that holds measurements must not leave with its tooth.
  const [teeth] = useState(props.teeth);
  // The enrolment is part of the name, so a chart left half typed for one enrolment does not turn
  // up in the form of another.
  const place = `periodontal ${enrolmentId}`;
  // Read once, at mount. Later renders hand new typing to the same place, and that must not
  // replace what the form started from.
  const [before] = useState(() => keptTyping<Typed>(place));
  const [grid, setGrid] = useState<GumGrid>(before?.grid ?? {});
  const [notes, setNotes] = useState(before?.notes ?? '');
  // A tooth enters the grid with its first edit and is not taken out again here, so a cell that
  // was filled and then cleared still counts as typed. Notes made of spaces alone do not count.
  const isTyped = Object.keys(grid).length > 0 || notes.trim() !== '';
  const guard = useUnsaved(isTyped);
  const forget = useKeptTyping(place, isTyped ? { grid, notes } : undefined);
  // One function for all rows: a key draws only its own tooth anew.
  const change = useCallback(
    (tooth: number, changes: (row: GumRow) => Partial<GumRow>) =>
      setGrid(all => {
        // The updater works on the newest grid, not on the one last drawn, so two quick edits to
        // the same tooth both survive. A tooth without an entry starts from EMPTY_ROW; fields that
        // changes does not return keep their value.
        const row = all[tooth] ?? EMPTY_ROW;
        return { ...all, [tooth]: { ...row, ...changes(row) } };
      }),
    [],
  );
  // While this runs the table is inert and the notes are disabled, so what is on the screen stays
  // what was sent.
  const save = useAction(
    async () => {
      const charting = chartingOf(teeth, grid);
      if ('problem' in charting) throw new Error(charting.problem);
      // The notes key is left out altogether when the trimmed text is blank, instead of being sent
      // as an empty value.
      return departmentWorkspaceService.addPeriodontal(departmentId, enrolmentId, {
        measurements: charting.measurements,
        ...(notes.trim() && { notes: notes.trim() }),
      });
    },
    {
      reload,
      done: 'Periodontal chart saved',
      onDone: made => {
        // The guard and the kept typing are cleared before onSaved hands over to the parent.
        // Otherwise the finished chart would still count as unsaved work while the parent moves
        // on.
        guard.saved();
        forget();
        onSaved(idOf(made));
      },
    },
  );
  return (
    <PageCard title="Record periodontal chart" flush>
      <Text size="sm" px="md" py="sm">
        Pocket depth (PD) and recession (Rec) in mm at six sites — buccal DB · B · MB, lingual DL · L · ML;
        tick bleeding on probing (BOP). Record debris / calculus (0–3) on the six OHI-S index teeth (16, 11,
        26, 36, 31, 46) for the hygiene score. Leave a tooth blank to skip it.
      </Text>
      <div className="dn-grid" inert={save.busy}>
        <table>
          <thead>
            <tr>
              <th>Tooth</th>
              {SITES.map(site => (
                <th key={site}>
                  {site}
                  <small>PD / Rec / BOP</small>
                </th>
              ))}
              {['Mob', 'Furc', 'Deb', 'Calc'].map(each => (
                <th key={each}>{each}</th>
              ))}
            </tr>
          </thead>
          <tbody>
            {teeth.map(tooth => (
              <ToothRow key={tooth} tooth={tooth} row={grid[tooth] ?? EMPTY_ROW} change={change} />
            ))}
          </tbody>
        </table>
      </div>
      <div className="dn-save">
        <ActionError of={save} />
        <Textarea
          aria-label="Periodontal notes"
          placeholder="Notes (optional)"
          autosize
          minRows={2}
          maxLength={2000}
          disabled={save.busy}
          value={notes}
          onChange={event => setNotes(event.currentTarget.value)}
        />
        <Group justify="flex-end" gap="sm">
          <Button
            {...LEAVES_FORM}
            variant="default"
            disabled={save.busy}
            onClick={() => guard.leave(onClose)}
          >
            Cancel
          </Button>
          <Button loading={save.busy} onClick={event => !isHeldBack(event) && void save.run()}>
            Save chart
          </Button>
        </Group>
      </div>
    </PageCard>
  );
}

interface ToothRowProps {
  tooth: number;
  row: GumRow;
  /**
   * Takes a function of the row instead of a finished row, so that an edit is merged into the row
   * as it stands at that moment.
   */
  change: (tooth: number, changes: (row: GumRow) => Partial<GumRow>) => void;
}

/**
 * Builds a new list and leaves the old one alone, which matters because the old one may belong to
 * the shared EMPTY_ROW. With the list 3, 2, 4, place 1 and value 5 the result is 3, 5, 4.
 */
const withAt = <Value,>(list: readonly Value[], at: number, value: Value): Value[] =>
  list.map((each, index) => (index === at ? value : each));

/**
 * The memo works because the props keep their identity: change is created once, an edit copies
 * only the row of its own tooth, and untouched teeth share the same EMPTY_ROW.
 */
const ToothRow = memo(function ToothRow({ tooth, row, change }: ToothRowProps) {
  // Grades stay text: "0" is a recorded grade, while the dash option stands for nothing recorded.
  const grade = (name: Grade, label: string) => (
    <td>
      <select
        aria-label={`${tooth} ${label}`}
        value={row[name]}
        onChange={event => {
          // Read before change is called, because React clears currentTarget after the handler and
          // the state updater may run later than that.
          const { value } = event.currentTarget;
          change(tooth, () => ({ [name]: value }));
        }}
      >
        <option value="">—</option>
        {[0, 1, 2, 3].map(each => (
          <option key={each}>{each}</option>
        ))}
      </select>
    </td>
  );
  // The lists pd, rec and bop are read by the position of a site in SITES, so they must keep its
  // order and length. Teeth outside OHIS_TEETH get two dotted cells in place of debris and
  // calculus, which keeps the columns aligned.
  return (
    <tr>
      <th scope="row">{tooth}</th>
      {SITES.map((site, at) => (
        <td key={site}>
          <SmallNumber
            label={`${tooth} ${site} pocket depth`}
            title="Pocket depth (mm)"
            max={DEEPEST}
            value={row.pd[at]!}
            onChange={text => change(tooth, before => ({ pd: withAt(before.pd, at, text) }))}
          />
          <SmallNumber
            label={`${tooth} ${site} recession`}
            title="Recession (mm)"
            max={MOST_RECESSION}
            value={row.rec[at]!}
            onChange={text => change(tooth, before => ({ rec: withAt(before.rec, at, text) }))}
          />
          <input
            type="checkbox"
            aria-label={`${tooth} ${site} bleeding`}
            title="Bleeding on probing"
            checked={row.bop[at]!}
            onChange={event => {
              // Taken out of the event first, for the same reason as the grade value above.
              const { checked } = event.currentTarget;
              change(tooth, before => ({ bop: withAt(before.bop, at, checked) }));
            }}
          />
        </td>
      ))}
      {grade('mobility', 'mobility')}
      {grade('furcation', 'furcation')}
      {OHIS_TEETH.includes(tooth) ? (
        <>
          {grade('debris', 'debris index')}
          {grade('calculus', 'calculus index')}
        </>
      ) : (
        <>
          <td>·</td>
          <td>·</td>
        </>
      )}
    </tr>
  );
});
