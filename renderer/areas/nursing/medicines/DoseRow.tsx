/*
 * Draws a single dose as a list item, either still to be recorded or recorded already. For an
 * unrecorded dose, DoseRow gathers the warnings from the dose, allergies, patient warnings and
 * pregnancy it is handed, then shows either the form or the button that opens it. Whether the row
 * is open, what time it is and what happens on a press all come from the parent through props; the
 * wording comes mostly from doseTexts and the clinical helpers. A recorded dose takes a separate,
 * shorter path that shows only the outcome and how far its record has got to the server.
 */
import { Button } from '@mantine/core';
import {
  IconAlertTriangleFilled,
  IconCircleCheckFilled,
  IconCircleXFilled,
  IconClock,
  IconHelpCircleFilled,
  IconPlayerPauseFilled,
} from '@tabler/icons-react';
import { HELD_AT_PHARMACY } from '#areas/pharmacy/services/currentMedicines';
import type { AllergyState } from '#core/clinical/allergyState';
import { dilutionNote, wrongWay } from '#core/clinical/doseLimits';
import { harmInPregnancy } from '#core/clinical/medicineChecks';
import type { PatientWarning } from '#core/clinical/patientWarnings';
import type { PregnancyNow } from '#core/clinical/pregnancy';
import { momentText, parseMoment } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { MedicineLine } from '#ui/clinical/MedicineLine';
import { useJustChanged } from '#ui/data/useJustChanged';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { hindrance, MAR_OUTCOMES, type MarDose } from '../services/medicationAdministrationRules';
import { DoseForm } from './DoseForm';
import {
  allergyAnswered,
  allergyTo,
  answeredInteractions,
  dayTotalNote,
  elsewhereText,
  historyText,
  openInteractions,
  recordNote,
  resultAgainstDose,
  secondEntryText,
  shortMedicine,
  unusualTime,
  waitsUntil,
} from './doseTexts';

export interface DoseRowProps {
  dose: MarDose;
  patientName: string;
  /**
   * Milliseconds since the epoch. The same value goes to the time, the button and the form, so
   * they agree on whether the dose is too early.
   */
  now: number;
  isOnline: boolean;
  allergies: AllergyState;
  warnings: readonly PatientWarning[];
  pregnancy: PregnancyNow | undefined;
  /** "Fasting since 22:00", where the dose is to be swallowed and the patient may have nothing by mouth. */
  fast: string;
  /** Why nothing may be given to this patient at all. */
  stopped?: string;
  isOpen: boolean;
  /** What stands in the list, what speaks against it, and how often a form has opened or closed: each brings another dose under the pointer. */
  listed: string;
  onOpen: () => void;
  onClose: () => void;
  onRecorded: () => void;
  onLookAgain: () => void;
}

/**
 * A missing nextFrom counts as 0, so such a dose is not too early. The comparison is strict: with
 * nextFrom at 14:00 the answer is true at 13:59 and false at 14:00 sharp.
 */
const isTooEarly = ({ nextFrom }: MarDose, now: number) => (parseMoment(nextFrom)?.getTime() ?? 0) > now;

/**
 * The first branch that fits wins, from the most special kind of dose to the ordinary planned one,
 * so the order of the branches matters.
 */
function DoseTime({ dose, now }: { dose: MarDose; now: number }) {
  const { scheduledTime, nextFrom, row, state } = dose;
  if (dose.isUnplanned) {
    // Where the gap is merely the usual one, no time is shown, since the order names none. An
    // empty text from momentText ends in "No times" as well.
    const from = !dose.isGapUsual && momentText(nextFrom);
    return (
      <div>
        <div className="mr-time">
          {from ? `${isTooEarly(dose, now) ? 'From' : 'Due'} ${from}` : 'No times'}
        </div>
        <div className="mr-state">By the order</div>
      </div>
    );
  }
  // This has to come before the general as-needed branch, which would show nextFrom as a time
  // although no interval was ordered. Here the nurse is told when it was last given instead.
  if (row.isAsNeeded && !scheduledTime && dose.isGapUsual) {
    // The dose that makes this one early may belong to another order; then its time is taken from
    // there, not from this order's own last dose.
    const last = dose.isSoonAfterOther ? dose.elsewhere?.at : dose.lastGivenAt;
    return (
      <div>
        <div className="mr-time">As needed</div>
        <div className="mr-state">
          {isTooEarly(dose, now) ? (
            `Given ${momentText(last)}, no interval ordered`
          ) : (
            <>
              <IconClock size={12} aria-hidden /> Can be given
            </>
          )}
        </div>
      </div>
    );
  }
  // Without nextFrom the heading stays "As needed" and isTooEarly is false, so the line below says
  // it can be given. A nextFrom that has passed still shows as "From …", with "Can be given"
  // beneath it.
  if (row.isAsNeeded && !scheduledTime)
    return (
      <div>
        <div className="mr-time">{nextFrom ? `From ${momentText(nextFrom)}` : 'As needed'}</div>
        <div className="mr-state">
          <IconClock size={12} aria-hidden /> {isTooEarly(dose, now) ? 'Too early' : 'Can be given'}
        </div>
      </div>
    );
  // The time it waits for replaces the planned time here. DoseRow makes the same call and then
  // prints the planned time in the note, so change both together.
  const until = waitsUntil(dose, now);
  if (until)
    return (
      <div>
        <div className="mr-time">From {until}</div>
        <div className="mr-state">
          <IconClock size={12} aria-hidden /> Too early
        </div>
      </div>
    );
  // A dose with no scheduled time reads "Now". Only an overdue dose gets the late mark, where a
  // text from unusualTime goes before plain "Overdue"; a state other than overdue or due reads
  // "Later".
  return (
    <div>
      <div className="mr-time">{momentText(scheduledTime) || 'Now'}</div>
      {dose.isNow && <Tag color="critical">STAT</Tag>}
      {state === 'overdue' ? (
        <div className="mr-state" data-late>
          <IconAlertTriangleFilled size={12} aria-hidden /> {unusualTime(dose, now) || 'Overdue'}
        </div>
      ) : (
        <div className="mr-state">
          <IconClock size={12} aria-hidden /> {state === 'due' ? 'Due' : 'Later'}
        </div>
      )}
    </div>
  );
}

/**
 * An unsettled record comes first, then whatever hinders the dose, and only then the button, so a
 * dose whose last attempt is in doubt cannot be opened for a second one.
 */
function DoseAction({ dose, now, isOnline, stopped, listed, onOpen, onLookAgain }: DoseRowProps) {
  // The hook stands above the early returns because React needs the same hooks in the same order
  // at each render.
  const hasMoved = useJustChanged(listed);
  if (dose.record)
    return (
      <Button variant="default" size="compact-md" fz="sm" onClick={onLookAgain}>
        Look again
      </Button>
    );
  // A stop for the whole patient goes before what hinders this one dose. Leave `stopped` undefined
  // when there is none: an empty string would skip the hindrance check and still count as no
  // problem.
  const problem = stopped ?? hindrance(dose, isOnline);
  if (problem)
    return (
      <Tag
        color="warning"
        title={
          dose.row.isDispensed || dose.row.isUnread
            ? undefined
            : 'Pharmacy has not yet dispensed this medication'
        }
      >
        {problem}
      </Tag>
    );
  // This changes the look only. A dose that is early or still to come can be opened all the same.
  const isQuiet = dose.state === 'upcoming' || isTooEarly(dose, now);
  // aria-disabled does not hold back a click, so onClick checks hasMoved itself. The button keeps
  // its focus meanwhile, and `|| undefined` takes the attribute away once the list has settled.
  return (
    <Button
      variant={isQuiet ? 'subtle' : 'default'}
      color={isQuiet ? 'gray' : undefined}
      size="compact-md"
      fz="sm"
      aria-label={`Administer ${shortMedicine(dose.row.facts)}`}
      title="Record administration"
      aria-disabled={hasMoved || undefined}
      onClick={() => !hasMoved && onOpen()}
    >
      Administer
    </Button>
  );
}

/** A dose that nobody has recorded, with the form in which it is recorded. */
export function DoseRow(props: DoseRowProps) {
  const { dose, isOpen, patientName, now, allergies } = props;
  const allergy = allergyTo(dose.row, allergies);
  // The same text goes on to DoseForm, so that row and form speak of the same result.
  const danger = resultAgainstDose(dose.row, props.warnings);
  const interaction = openInteractions(dose);
  const allergyAnswer = allergy && allergyAnswered(dose, allergies);
  // These are warnings somebody has answered already, shown as quiet notes below the open ones.
  // The texts serve as React keys, so they have to differ within a row.
  const answers = [...(allergyAnswer ? [allergyAnswer] : []), ...answeredInteractions(dose)];
  const { facts, medicationName } = dose.row;
  const { name, form, route } = facts;
  // `||` and not `??`: an empty name falls back to medicationName too.
  const harm = harmInPregnancy({ medicationName: name || medicationName, form, route }, props.pregnancy);
  // The second check is asked only when the first has nothing to say, so at most one of the two
  // stands in the row.
  const dilution =
    dilutionNote({ drug: medicationName, route, form }) || wrongWay({ drug: medicationName, route });
  const tooMuch = dayTotalNote(dose);
  return (
    <li className="mr-dose" data-open={isOpen || undefined}>
      <DoseTime dose={dose} now={now} />
      <div>
        <MedicineLine of={dose.row.facts} inline />
        {allergy && (
          <div>
            <Tag color="critical">{allergy}</Tag>
          </div>
        )}
        {danger && <div className="mr-danger">{danger}</div>}
        {interaction && <div className="mr-danger">{interaction}</div>}
        {harm && <div className="mr-danger">{harm}</div>}
        {props.fast && <div className="mr-danger">{props.fast}</div>}
        {dilution && <div className="mr-danger">{dilution}</div>}
        {dose.tooMuch && <div className="mr-danger">{dose.tooMuch}</div>}
        {dose.kidneys && <div className="mr-danger">{dose.kidneys}</div>}
        {tooMuch && <div className="mr-danger">{tooMuch}</div>}
        {answers.map(text => (
          <small key={text} className="mr-note">
            {text}
          </small>
        ))}
        <small className="mr-note">
          {dose.row.isOnHold && dose.row.isDispensed && (
            <span className="mr-sign">{HELD_AT_PHARMACY} · </span>
          )}
          {dose.row.requiresCoSign && <span className="mr-sign">Second nurse signs · </span>}
          {waitsUntil(dose, now) && (
            <span className="mr-sign">Planned {momentText(dose.scheduledTime)} · </span>
          )}
          {dose.elsewhere && <span className="mr-sign">{elsewhereText(dose)} · </span>}
          {dose.record
            ? 'It is not known yet whether the last dose was recorded: do not give it again before that.'
            : historyText(dose)}
        </small>
      </div>
      {isOpen ? (
        <DoseForm
          dose={dose}
          patientName={patientName}
          now={now}
          isOnline={props.isOnline}
          allergies={props.allergies}
          danger={danger}
          isFasting={props.fast !== ''}
          onClose={props.onClose}
          onRecorded={props.onRecorded}
          onLookAgain={props.onLookAgain}
        />
      ) : (
        <DoseAction {...props} />
      )}
    </li>
  );
}

/**
 * Looked up by outcome. "Unclear" is missing because it is a state of the record, not an outcome.
 * `as const` keeps each pair a tuple, so icon and colour have their own types when taken apart.
 */
const LOOK = {
  given: [IconCircleCheckFilled, 'green'],
  missed: [IconCircleXFilled, 'red'],
  held: [IconPlayerPauseFilled, 'yellow'],
} as const;

/** A dose that somebody recorded; there is nothing left to press. */
export function RecordedDose({ dose }: { dose: MarDose }) {
  const { record, row } = dose;
  if (!record) return null;
  // Doubt about the record replaces the icon and colour of the outcome, but the word stays: a dose
  // noted as given still says so, beside a yellow question mark.
  const isUnclear = record.state === 'unclear';
  const [Icon, color] = isUnclear ? [IconHelpCircleFilled, 'yellow'] : LOOK[record.outcome];
  const word = MAR_OUTCOMES.find(({ status }) => status === record.outcome)?.label;
  // Waiting, unclear and refused exclude one another, being values of one state. A second entry is
  // independent of them and can stand beside any of the three.
  return (
    <li className="mr-past">
      <span className="mr-state">
        <Icon size={16} color={`var(--mantine-color-${color}-7)`} aria-hidden />
        {word} {momentText(record.at)}
      </span>
      <MedicineLine of={row.facts} inline quiet />
      <small>
        {recordNote(dose)}{' '}
        <SyncPendingBadge
          item={{ _offlineQueued: record.state === 'waits' }}
          label="On this device, not sent yet"
        />
        {isUnclear && <Tag color="warning">Not confirmed by the server yet</Tag>}
        {record.state === 'refused' && (
          <Tag color="critical">Not accepted by the server{record.problem && `: ${record.problem}`}</Tag>
        )}
        {record.other && <Tag color="critical">{secondEntryText(record)}</Tag>}
      </small>
    </li>
  );
}
