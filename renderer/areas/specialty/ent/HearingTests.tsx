/*
 * Shows a patient's audiograms and tympanograms, and lets new ones be typed in place of the card
 * they belong to. The outer component decides per kind of test which record is on display and
 * which form, if any, is open. The forms keep typed text in a draft, check it, turn it into a
 * request body on saving, then report the save and close. The saved test comes back through the
 * reloaded data of the parent, not through the form. The charts are the same for saved and for
 * typed values.
 */
import { Button, Checkbox, Group, Select, Textarea } from '@mantine/core';
import { useState } from 'react';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { AUDIOGRAM_FREQUENCIES, LEAST_THRESHOLD, MOST_THRESHOLD } from '#core/clinical/hearing';
import { formatDay, today } from '#core/kit/dates';
import { ActionError } from '#ui/data/ActionError';
import { LEAVES_FORM } from '#ui/dialogs/innerForm';
import { mayLeave } from '#ui/dialogs/unsaved';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { NumberField } from '#ui/inputs/NumberField';
import { SmallNumber } from '#ui/inputs/SmallNumber';
import { PageCard } from '#ui/page/PageCard';
import { InlineForm } from '#ui/record/InlineForm';
import { type EntPatientData, SIDES, type Side, type TympanogramRecord } from './entRecords';
import {
  AUDIOGRAM_LEGEND,
  HEARING_GRADE_LABELS,
  TYMPANOGRAM_LEGEND,
  TYMPANOGRAM_TYPE_LABELS,
} from './entWords';
import { AudiogramChart, AudiogramSummaryLine, TympanogramChart } from './HearingCharts';
import {
  type Conduction,
  describeAudiogram,
  drawnThresholds,
  NO_THRESHOLDS,
  type TypedThresholds,
  thresholdsBody,
} from './hearingRules';
import {
  checkTympanogram,
  EMPTY_TYMPANOGRAM,
  measuredText,
  type TypedEar,
  tympanogramBody,
} from './tympanogramRules';
import './ent.css';

interface HearingTestsProps {
  departmentId: string;
  enrolmentId: string;
  canEdit: boolean;
  /**
   * Replaced by the parent after its reload; the chosen ids below are looked up in it again on
   * each render.
   */
  data: EntPatientData;
  /** After a save. */
  onSaved: () => void;
}

const sideWord = (side: Side) => (side === 'right' ? 'Right' : 'Left');

/** What somebody hears, and how their ear drums move: the last tests, or the one of today while it is typed. */
export function HearingTests(props: HearingTestsProps) {
  const { data, canEdit } = props;
  // Ids of the tests picked from the lists, one per kind. An empty id means that none was picked,
  // which leads to the latest test.
  const [chosen, choose] = useState({ audiogram: '', tympanogram: '' });
  // The fallback also catches a picked id that is no longer among the tests after a reload. The
  // result is undefined only when there is no latest test either.
  const shown = data.audiograms.find(({ _id }) => _id === chosen.audiogram) ?? data.latest;
  const tympanogram =
    data.tympanograms.find(({ _id }) => _id === chosen.tympanogram) ?? data.latestTympanogram;
  // One value for both kinds, so at most one form is open; opening the second replaces the first.
  const [entering, setEntering] = useState<'audiogram' | 'tympanogram'>();
  const enter = async (what: 'audiogram' | 'tympanogram') => {
    // Asked before anything changes, since opening a form removes one that may be open with typed
    // input. A refusal leaves both the choice and the open form as they are.
    if (!(await mayLeave())) return;
    // Once it is saved, the new one is shown.
    choose({ ...chosen, [what]: '' });
    // Set after the choice is cleared, and both happen only once leaving is allowed. The pick for
    // the other kind of test is kept.
    setEntering(what);
  };
  // Asks nothing itself: the audiogram form calls it after a save or through the leave step of its
  // draft.
  const close = () => setEntering(undefined);
  return (
    <div className="en">
      {entering === 'audiogram' ? (
        <NewAudiogram {...props} onClose={close} />
      ) : (
        <PageCard
          title={shown ? `Audiogram · ${formatDay(shown.testedOn)}` : 'Audiogram'}
          room="Audiogram"
          tools={
            <Group gap="xs" wrap="nowrap">
              <DayOfTest
                label="Audiogram of"
                tests={data.audiograms}
                shown={shown}
                onChoose={audiogram => choose({ ...chosen, audiogram })}
              />
              {canEdit && (
                <Button size="xs" onClick={() => void enter('audiogram')}>
                  New audiogram
                </Button>
              )}
            </Group>
          }
        >
          {shown ? (
            <div className="en-sheet">
              <AudiogramChart thresholds={shown.thresholds} ariaSummary={describeAudiogram(shown)} />
              <p className="he-legend">{AUDIOGRAM_LEGEND}</p>
              {shown.notes && <p className="en-line">{shown.notes}</p>}
            </div>
          ) : (
            <p className="en-line">No audiogram recorded.</p>
          )}
        </PageCard>
      )}
      <div className="en-side">
        {shown && (
          <PageCard
            title={shown._id === data.latest?._id ? 'Latest audiogram' : 'Earlier audiogram'}
            tools={<small>{formatDay(shown.testedOn)}</small>}
          >
            <AudiogramSummaryLine s={shown.summary} />
            {HEARING_GRADE_LABELS.has(shown.summary.grade) && (
              <p className="he-legend">
                Overall (better ear): <b>{HEARING_GRADE_LABELS.label(shown.summary.grade)}</b>
                {shown.masked && ' · masked'}
              </p>
            )}
          </PageCard>
        )}
        {entering === 'tympanogram' ? (
          <NewTympanogram {...props} onClose={close} />
        ) : (
          <PageCard
            title={tympanogram ? `Tympanogram · ${formatDay(tympanogram.testedOn)}` : 'Tympanogram'}
            tools={
              <Group gap="xs" wrap="nowrap">
                <DayOfTest
                  label="Tympanogram of"
                  tests={data.tympanograms}
                  shown={tympanogram}
                  onChoose={tympanogram => choose({ ...chosen, tympanogram })}
                />
                {canEdit && (
                  <Button size="xs" variant="light" onClick={() => void enter('tympanogram')}>
                    New tympanogram
                  </Button>
                )}
              </Group>
            }
          >
            {tympanogram ? (
              <Tympanogram of={tympanogram} />
            ) : (
              <p className="en-line">No tympanogram recorded.</p>
            )}
          </PageCard>
        )}
      </div>
    </div>
  );
}

interface DayOfTestProps {
  label: string;
  /**
   * With fewer than two tests there is nothing to choose between, and the list is not rendered at
   * all. The order given here is the order in the list.
   */
  tests: readonly { _id: string; testedOn: string }[];
  shown: { _id: string } | undefined;
  /**
   * Receives the id of the picked test, or an empty text when the select reports null, which the
   * parent reads as the latest one.
   */
  onChoose: (id: string) => void;
}

/** Earlier tests stay readable: whether somebody hears less than last year shows only beside them. */
const DayOfTest = ({ label, tests, shown, onChoose }: DayOfTestProps) =>
  tests.length > 1 && (
    <Select
      size="xs"
      w={130}
      aria-label={label}
      data={tests.map(({ _id, testedOn }) => ({ value: _id, label: formatDay(testedOn) }))}
      value={shown?._id ?? null}
      onChange={id => onChoose(id ?? '')}
      allowDeselect={false}
    />
  );

/**
 * A saved tympanogram as curve, legend and words, with the measured numbers below each ear.
 */
const Tympanogram = ({ of }: { of: TympanogramRecord }) => (
  <>
    <TympanogramChart ears={of.ears} />
    <p className="he-legend">{TYMPANOGRAM_LEGEND}</p>
    <TympanogramWords of={of} hasNumbers />
  </>
);

interface TympanogramWordsProps {
  of: TympanogramRecord;
  /** With what was measured, under what it speaks for. */
  hasNumbers?: boolean;
}

/**
 * Puts each ear into one line, type first and interpretation second, joined by a dash. An empty
 * part is filtered out, so a type without interpretation stands alone with no dangling dash. An
 * ear without a type shows just a dash, even if an interpretation exists.
 */
export const TympanogramWords = ({ of: { ears }, hasNumbers }: TympanogramWordsProps) => (
  <div className="he-ears">
    {SIDES.map(side => {
      const { type, interpretation } = ears[side];
      return (
        <p key={side} data-side={side}>
          <b>{sideWord(side)}:</b>{' '}
          {type ? [TYMPANOGRAM_TYPE_LABELS.label(type), interpretation].filter(Boolean).join(' — ') : '—'}
          {hasNumbers && <small>{measuredText(ears[side])}</small>}
        </p>
      );
    })}
  </div>
);

/**
 * The rows of the form from top to bottom. The signs repeat those that the chart draws for the
 * same side and conduction, so a change in the chart has to be made here too.
 */
const ROWS: readonly { side: Side; kind: Conduction; sign: string }[] = [
  { side: 'right', kind: 'air', sign: '○' },
  { side: 'right', kind: 'bone', sign: '<' },
  { side: 'left', kind: 'air', sign: '×' },
  { side: 'left', kind: 'bone', sign: '>' },
];

interface NewAudiogramForm {
  testedOn: string;
  masked: boolean;
  notes: string;
  /**
   * Kept as the text that was typed and not as numbers, so a field can be empty or half written;
   * drawnThresholds and thresholdsBody convert it for the chart and for saving.
   */
  typed: TypedThresholds;
}

/** Each field stands under its frequency and is drawn at once: a number in the wrong row is seen. */
function NewAudiogram({
  departmentId,
  enrolmentId,
  onSaved,
  onClose,
}: HearingTestsProps & { onClose: () => void }) {
  // Carries the values, the checks and the saving of the form. The first values are a new
  // audiogram of today, unmasked and without thresholds.
  const draft = useDraft<NewAudiogramForm, unknown>({
    first: { testedOn: today(), masked: false, notes: '', typed: NO_THRESHOLDS },
    // Returns an error for each field that fails, and an empty object when all is well. Thresholds
    // are counted on the converted body, the same one that is sent, so the check and the request
    // agree on what has been entered. A body without a single key is turned down.
    check: ({ testedOn, typed }) => ({
      ...(!testedOn && { testedOn: 'When was it tested?' }),
      ...(Object.keys(thresholdsBody(typed)).length === 0 && { typed: 'Enter at least one threshold.' }),
    }),
    wrong: 'Enter the day and at least one threshold.',
    // Notes are trimmed, and left out of the request entirely when only blanks remain.
    save: ({ testedOn, masked, notes, typed }) =>
      departmentWorkspaceService.addAudiogram(departmentId, enrolmentId, {
        testedOn,
        thresholds: thresholdsBody(typed),
        masked,
        ...(notes.trim() && { notes: notes.trim() }),
      }),
    done: 'Audiogram saved.',
    // Reports first and closes second. The parent's reload is started but not awaited, so the card
    // may briefly show the earlier test until the new data arrives.
    onDone: () => {
      onSaved();
      onClose();
    },
  });
  const { typed } = draft.values;
  // Changes one field by copying each level on the way down. Entering 45 for the left ear, bone,
  // 1000 Hz replaces typed.left.bone[1000] and keeps the other rows and frequencies. Writing into
  // the object directly would alter NO_THRESHOLDS, the shared constant that the draft starts from.
  const enter = (side: Side, kind: Conduction, hertz: number, text: string) =>
    draft.change({
      typed: { ...typed, [side]: { ...typed[side], [kind]: { ...typed[side][kind], [hertz]: text } } },
    });
  // The browser's own validation is switched off, so the messages come from the check of the
  // draft. The chart is drawn from the typed values on each render, which is why it follows every
  // change of a field.
  return (
    <form onSubmit={draft.submit} aria-label="New audiogram" noValidate>
      <PageCard
        title="New audiogram"
        flush
        tools={
          <div className="en-tools">
            <Checkbox label="Masked" {...draft.tick('masked')} />
            <DateInput aria-label="Test date" w={150} {...draft.field('testedOn')} />
          </div>
        }
      >
        <div className="en-sheet en-typed">
          <ActionError of={draft} />
          <div className="en-drawn">
            <AudiogramChart thresholds={drawnThresholds(typed)} ariaSummary="Audiogram as typed so far" />
          </div>
          {ROWS.map(({ side, kind, sign }) => (
            <div key={`${side} ${kind}`} className="en-levels" data-side={side}>
              <span>
                <i aria-hidden="true">{sign}</i> {sideWord(side)} {kind}
              </span>
              {AUDIOGRAM_FREQUENCIES.map(hertz => (
                <SmallNumber
                  key={hertz}
                  label={`${sideWord(side)} ${kind}, ${hertz} Hz, dB HL`}
                  min={LEAST_THRESHOLD}
                  max={MOST_THRESHOLD}
                  step={5}
                  value={typed[side][kind][hertz] ?? ''}
                  onChange={text => enter(side, kind, hertz, text)}
                />
              ))}
            </div>
          ))}
        </div>
        <footer className="en-notes">
          <Textarea
            aria-label="Notes"
            placeholder="Notes"
            rows={1}
            autosize
            maxRows={4}
            flex={1}
            {...draft.field('notes')}
          />
          <Button
            {...LEAVES_FORM}
            variant="default"
            disabled={draft.busy}
            onClick={() => draft.leave(onClose)}
          >
            Cancel
          </Button>
          <Button type="submit" loading={draft.busy}>
            Save audiogram
          </Button>
        </footer>
      </PageCard>
    </form>
  );
}

function NewTympanogram({
  departmentId,
  enrolmentId,
  onSaved,
  onClose,
}: HearingTestsProps & { onClose: () => void }) {
  // Both ears begin with the same empty object. That works because a change below replaces an ear
  // with a copy and does not write into it.
  const draft = useDraft({
    first: { testedOn: today(), right: EMPTY_TYMPANOGRAM, left: EMPTY_TYMPANOGRAM },
    check: checkTympanogram,
    wrong: 'Enter the day and what was measured in at least one ear.',
    // The whole form goes into tympanogramBody, which picks out the ears; the day is sent beside
    // them.
    save: form =>
      departmentWorkspaceService.addTympanogram(departmentId, enrolmentId, {
        testedOn: form.testedOn,
        ears: tympanogramBody(form),
      }),
    done: 'Tympanogram saved.',
    // The same sequence as for an audiogram: the parent hears of the save before the form
    // disappears.
    onDone: () => {
      onSaved();
      onClose();
    },
  });
  const { values, change } = draft;
  return (
    <PageCard title="New tympanogram">
      <InlineForm draft={draft} submit="Save tympanogram" onClose={onClose}>
        <DateInput label="Test date" w={160} mb="sm" {...draft.field('testedOn')} />
        {SIDES.map(side => {
          const ear = values[side];
          // Merges the changes into this ear alone and leaves the other one as it is. Ticking flat
          // passes three changes in one call, so the tick and the emptied peak fields arrive
          // together; two calls in a row would both start from the same old ear, and the second
          // would undo the first.
          const put = (changes: Partial<TypedEar>) => change({ [side]: { ...ear, ...changes } });
          // A flat ear locks pressure and compliance but keeps its canal volume, which can still
          // be typed. Unticking unlocks the two fields, yet the numbers cleared before do not come
          // back. Pressure is taken in whole daPa from -600 to 400, both volumes from 0 to 10 ml.
          return (
            <fieldset key={side} className="en-ear" data-side={side}>
              <legend>{sideWord(side)}</legend>
              <Checkbox
                label="Flat (no peak)"
                checked={ear.flat}
                // A flat trace has no peak, also not one that was typed before.
                onChange={({ currentTarget: { checked } }) =>
                  put({ flat: checked, ...(checked && { peakPressure: '', peakCompliance: '' }) })
                }
              />
              <NumberField
                label="Peak pressure"
                unit="daPa"
                min={-600}
                max={400}
                decimals={0}
                disabled={ear.flat}
                value={ear.peakPressure}
                onChange={peakPressure => put({ peakPressure })}
              />
              <NumberField
                label="Compliance"
                unit="ml"
                min={0}
                max={10}
                disabled={ear.flat}
                value={ear.peakCompliance}
                onChange={peakCompliance => put({ peakCompliance })}
              />
              <NumberField
                label="Canal volume"
                unit="ml"
                min={0}
                max={10}
                value={ear.ecv}
                onChange={ecv => put({ ecv })}
              />
            </fieldset>
          );
        })}
      </InlineForm>
    </PageCard>
  );
}
