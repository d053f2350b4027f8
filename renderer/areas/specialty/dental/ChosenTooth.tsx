/*
 * Shows the entries of one tooth and lets an editor add findings or plan procedures, start or void
 * them and attach a radiograph. The draft lives in ChosenTooth as a kind, a code, a note and drawn
 * surfaces, while the chart comes from the caller and is only read. Surfaces draws the tooth and
 * reports presses back into that draft. The main button goes through record, which may ask first,
 * and then add, which saves and clears what was sent; after each successful action the caller
 * hears through onChanged.
 */
import { Button, TextInput } from '@mantine/core';
import { useState } from 'react';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { formatDay, isToday } from '#core/kit/dates';
import { inSentence } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import type { LoadedState } from '#ui/data/useLoaded';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { ChoiceChips } from '#ui/inputs/ChoiceChips';
import { AttachRadiographDialog } from './AttachRadiographDialog';
import type { DentalChart, DentalChartEntry } from './dentalRecords';
import { AREAS } from './ToothCell';
import {
  entryLabel,
  isOnSurfaces,
  PROCEDURES,
  SURFACE_FINDINGS,
  SURFACE_NAMES,
  surfacesOf,
  TOOTH_FINDINGS,
  toothInWords,
  toothName,
} from './teeth';

interface ChosenToothProps {
  departmentId: string;
  enrolment: { _id: string; patientId: string };
  tooth: number;
  chart: DentalChart;
  canEdit: boolean;
  reload: readonly LoadedState<unknown>[];
  onChanged: () => void;
}

/** The tooth that was chosen: what was found and planned, and what else there is to say. */
export function ChosenTooth(props: ChosenToothProps) {
  const { departmentId, enrolment, tooth, chart, canEdit, reload, onChanged } = props;
  // undefined means that nobody has touched the drawing, an empty list that all surfaces were
  // taken off again. Only the first lets a filling pick its surfaces by itself.
  const [drawn, setDrawn] = useState<readonly string[]>();
  const [isFinding, setIsFinding] = useState(false);
  const [what, setWhat] = useState('');
  const [note, setNote] = useState('');
  const [attaching, setAttaching] = useState<DentalChartEntry>();
  // Drawn surfaces, a code or a note count as unsaved work; the surfaces that a filling proposes
  // by itself don't.
  useUnsaved(Boolean(drawn?.length) || what !== '' || note !== '');
  const prompt = usePrompt();
  const kind = isFinding ? 'finding' : 'procedure';
  // What is already recorded for each surface; a tooth that the chart doesn't know has none.
  const found = chart.teeth.get(tooth)?.surfaces ?? {};
  // A filling closes the hole that was found, unless somebody has drawn another one.
  const isOfHole = kind === 'procedure' && what === 'filling' && drawn === undefined;
  // With caries on two surfaces, choosing a filling marks both without a press. Once something is
  // drawn, only the drawing counts, even if it is empty.
  const surfaces = isOfHole ? surfacesOf(tooth).filter(each => found[each] === 'caries') : (drawn ?? []);
  const options = { reload, onDone: onChanged };
  /** Whatever was pressed before, a crown or an extraction is the tooth's. */
  const named = isOnSurfaces(what) || what === 'other' ? surfaces : [];
  // The place as the button names it: the surfaces are joined without separators, and trim removes
  // the space that is left when there are none.
  const place = `${tooth} ${named.join('')}`.trim();
  // The function keeps the values of the moment it was pressed. After the save, each setter
  // compares the present value with the sent one and clears it only if it is unchanged. Surfaces
  // are taken out one by one: if a and b were sent and c was drawn meanwhile, c stays.
  const add = useAction(
    async () => {
      // Put together before the request, so the message names what was sent even if the draft has
      // changed since.
      const said = `${entryLabel({ kind, code: what })} ${isFinding ? 'recorded' : 'planned'}: ${toothInWords(tooth)}`;
      await departmentWorkspaceService.addDentalEntry(departmentId, enrolment._id, {
        kind,
        code: what,
        toothNumber: tooth,
        surfaces: named,
        ...(what === 'other' && { note: note.trim() }),
      });
      // Whoever works fast has begun the next entry meanwhile.
      setDrawn(now => (now === drawn ? undefined : now?.filter(each => !surfaces.includes(each))));
      setWhat(now => (now === what ? '' : now));
      setNote(now => (now === note ? '' : now));
      return said;
    },
    {
      ...options,
      // The message depends on the entry, so the action returns it and it is passed through here.
      done: said => said,
    },
  );
  // Offered only for planned entries. The spinner goes to the row whose entry is running, while
  // the button is disabled on the others too.
  const step = useAction(
    (entry: DentalChartEntry) =>
      departmentWorkspaceService.updateDentalEntry(departmentId, enrolment._id, entry._id, {
        status: 'in_progress',
      }),
    { ...options, done: 'Treatment started' },
  );
  const takeBack = useAction(
    (entry: DentalChartEntry, reason: string) =>
      departmentWorkspaceService.voidDentalEntry(departmentId, enrolment._id, entry._id, reason),
    { ...options, done: 'Voided' },
  );
  // Entries are voided, not deleted, and a reason is required: a cancelled or empty prompt leaves
  // the entry as it is.
  const askToVoid = async (entry: DentalChartEntry) => {
    const label = inSentence(entryLabel(entry));
    const reason = await prompt.ask({
      title: `Void ${label} on ${toothInWords(tooth)}?`,
      message: 'Use this for a mistake only. The entry is kept with your reason.',
      label: 'Why was it entered by mistake?',
      confirmLabel: 'Void entry',
      danger: true,
    });
    if (reason) await takeBack.run(entry, reason);
  };
  // Voided entries stay in the chart, so they have to be filtered out here; the question about a
  // missing tooth relies on this as well.
  const own = chart.entries.filter(entry => entry.toothNumber === tooth && !entry.voidedAt);
  // Stands between the button and add because recording a tooth as missing also affects its plan.
  const record = async () => {
    // Procedures not yet done, whether planned or begun. Those coded other are not among them, so
    // they neither raise the question nor appear in it.
    const leaving = own.filter(
      ({ kind: of, status, code }) => of === 'procedure' && status !== 'done' && code !== 'other',
    );
    // The order matters: the question comes only for a missing tooth with something to lose. A
    // planned crown raises it, a finished filling alone doesn't.
    const isMeant =
      what !== 'missing' ||
      leaving.length === 0 ||
      (await prompt.confirm({
        title: `Is ${toothInWords(tooth)} missing?`,
        message: `What is planned on it leaves the plan: ${leaving.map(each => inSentence(entryLabel(each))).join(', ')}.`,
        confirmLabel: 'Record missing',
      }));
    if (isMeant) await add.run();
  };
  // Uses the effective surfaces, so a filling that found caries by itself is ready without a
  // press.
  const needsSurface = isOnSurfaces(what) && surfaces.length === 0;
  // A treatment coded other has to be described in at least two characters, not counting spaces
  // around them.
  const isReady = what !== '' && !needsSurface && (what !== 'other' || note.trim().length > 1);
  const word = what && inSentence(entryLabel({ kind, code: what }));
  const findings = [...SURFACE_FINDINGS.options, ...TOOTH_FINDINGS.options];
  const isUnerupted = chart.teeth.get(tooth)?.whole === 'unerupted';
  // An unerupted tooth is offered "Erupted" in place of "Unerupted", which is how that state is
  // ended; on other teeth the choice would mean nothing.
  const choices = isFinding
    ? isUnerupted
      ? [...findings.filter(each => each.value !== 'unerupted'), { value: 'erupted', label: 'Erupted' }]
      : findings
    : PROCEDURES.options;
  // Without the right to edit, Surfaces gets no onChange and the buttons are left out, but the
  // entries can still be read.
  return (
    <section className="dn-chosen" aria-label={`Tooth ${tooth}`}>
      <Surfaces tooth={tooth} chosen={surfaces} found={found} onChange={canEdit ? setDrawn : undefined} />
      <div className="dn-what">
        <h4>
          {tooth} · {toothName(tooth)}
        </h4>
        <ActionError of={add} />
        <ActionError of={step} />
        <ActionError of={takeBack} />
        {own.length === 0 && <p>Nothing is recorded on this tooth.</p>}
        {own.map(entry => (
          <p key={entry._id}>
            <i data-found={entry.kind === 'finding' ? entry.code : undefined} />
            <span>
              {[entryLabel(entry), entry.note, entry.surfaces.join(', ')].filter(Boolean).join(' ')} ·{' '}
              {whenText(entry)}
            </span>
            {entry.status === 'in_progress' && <Tag color="info">in progress</Tag>}
            {canEdit && entry.status === 'planned' && (
              <Button
                variant="subtle"
                size="compact-xs"
                loading={step.running?.[0] === entry}
                disabled={step.busy}
                onClick={() => step.run(entry)}
              >
                Start
              </Button>
            )}
            {canEdit && (
              <>
                <Button variant="subtle" size="compact-xs" onClick={() => setAttaching(entry)}>
                  {entry.xrayStudyId ? 'Change radiograph' : 'Add radiograph'}
                </Button>
                <Button
                  variant="subtle"
                  size="compact-xs"
                  disabled={takeBack.busy}
                  onClick={() => void askToVoid(entry)}
                >
                  Void
                </Button>
              </>
            )}
          </p>
        ))}
        {canEdit && (
          <>
            <ChoiceChips
              key={kind}
              label={isFinding ? 'Finding' : 'Procedure'}
              options={choices}
              value={what}
              onChange={setWhat}
            />
            {what === 'other' && (
              <TextInput
                size="xs"
                mt={8}
                maw={320}
                label="Which treatment"
                value={note}
                onChange={event => setNote(event.currentTarget.value)}
              />
            )}
            {needsSurface && <p className="dn-hint">Choose the surfaces in the drawing.</p>}
          </>
        )}
      </div>
      {canEdit && (
        <div className="dn-do">
          <Button disabled={!isReady} loading={add.busy} onClick={() => void record()}>
            {what ? `${isFinding ? 'Record' : 'Plan'} ${word} on ${place}` : isFinding ? 'Record' : 'Plan'}
          </Button>
          <Button
            variant="default"
            onClick={() => {
              // The code is dropped because findings and procedures have separate lists. Drawn
              // surfaces carry over, so a hole can be recorded and its filling planned in the same
              // place; an empty drawing returns to undefined, so that a filling may propose
              // surfaces again.
              setIsFinding(!isFinding);
              setWhat('');
              setDrawn(now => (now?.length ? now : undefined));
            }}
          >
            {isFinding ? 'Plan a procedure' : 'Record a finding'}
          </Button>
        </div>
      )}
      {attaching && (
        <AttachRadiographDialog
          departmentId={departmentId}
          enrolment={enrolment}
          entry={attaching}
          reload={reload}
          onClose={() => setAttaching(undefined)}
        />
      )}
    </section>
  );
}

/**
 * The completion day goes before the day of recording. The kind is tested first, so a finding
 * reads "found" whatever its status.
 */
function whenText({ kind, status, recordedAt, completedAt }: DentalChartEntry): string {
  const at = completedAt || recordedAt;
  const verb =
    kind === 'finding' ? 'found' : completedAt ? 'done' : status === 'in_progress' ? 'begun' : 'planned';
  return `${verb} ${isToday(at) ? 'today' : formatDay(at)}`;
}

/**
 * Where each letter stands, in units of the viewBox. The index is that of surfacesOf and is shared
 * with AREAS, so all three must keep the same order, and a tooth can have five surfaces at most.
 */
const LETTERS = [
  [20, 8.5],
  [20, 35.5],
  [6, 22.5],
  [34, 22.5],
  [20, 22.5],
] as const;

interface SurfacesProps {
  tooth: number;
  chosen: readonly string[];
  found: Readonly<Record<string, string>>;
  /**
   * Left out when the drawing is only to be looked at: the surfaces then leave the tab order and a
   * press does nothing.
   */
  onChange?: (chosen: string[]) => void;
}

/** The tooth, large enough to press its surfaces. */
function Surfaces({ tooth, chosen, found, onChange }: SurfacesProps) {
  const surfaces = surfacesOf(tooth);
  return (
    <svg className="dn-surfaces" viewBox="-1 -1 42 42" width={96} height={96}>
      <title>Surfaces</title>
      {surfaces.map((surface, at) => {
        const isOn = chosen.includes(surface);
        // Filters the full list instead of appending, so the result keeps the order of the tooth
        // and has no repeats. With surfaces a, b and c and only c chosen, pressing a gives a, c.
        // Surfaces proposed for a filling are in chosen too, so the first press takes one off or
        // adds one to them.
        const toggle = () =>
          onChange?.(surfaces.filter(each => (each === surface ? !isOn : chosen.includes(each))));
        return (
          // biome-ignore lint/a11y/useSemanticElements: a drawing has no buttons of its own
          <g
            key={surface}
            role="button"
            tabIndex={onChange ? 0 : -1}
            aria-disabled={!onChange}
            aria-pressed={isOn}
            aria-label={[SURFACE_NAMES[surface], found[surface]].filter(Boolean).join(', ')}
            onClick={toggle}
            onKeyDown={event => {
              // A g element has no keyboard behaviour of its own, so Space and Enter are handled
              // here. Other keys pass untouched, or Tab would get stuck; preventDefault keeps
              // Space from scrolling the page.
              if (event.key !== ' ' && event.key !== 'Enter') return;
              event.preventDefault();
              toggle();
            }}
          >
            <path d={AREAS[at]} data-found={found[surface]} />
            <text x={LETTERS[at]![0]} y={LETTERS[at]![1]} textAnchor="middle">
              {surface}
            </text>
          </g>
        );
      })}
    </svg>
  );
}
