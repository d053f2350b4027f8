import { counted } from '#core/display/counts';
import { asNumber, asText, type Fields, inside, isRecord, listOf } from '#core/kit/answers';
import { code, number, person, type RecordBy, recordReader, reference, text } from '#core/kit/records';
import { SURGERY_SIDES } from './surgeryWords';

const readinessOf = ({ readiness }: Fields) =>
  isRecord(readiness)
    ? {
        ready: readiness.ready === true,
        /** Without a gate nobody asks whether all is there. */
        gated: readiness.gated === true,
        blockers: listOf<unknown>(readiness.blockers).map(asText).filter(Boolean),
        consent: readiness.consent === true,
        asaGrade: asText(readiness.asaGrade),
        workupDone: asNumber(readiness.workupDone) ?? 0,
        workupTotal: asNumber(readiness.workupTotal) ?? 0,
      }
    : undefined;

const followUpOf = ({ followUp }: Fields) =>
  isRecord(followUp)
    ? {
        outcome: asText(followUp.outcome),
        clavienGrade: asText(followUp.clavienGrade),
        woundCheckDue: asText(followUp.woundCheckDue),
        woundCheckDone: followUp.woundCheckDone === true,
        woundCheckAt: asText(followUp.woundCheckAt),
        woundCheckOverdue: followUp.woundCheckOverdue === true,
      }
    : undefined;

/** An operation for which somebody waits, of any clinic that keeps such a list. */
export const surgicalWaitlistEntryOf = recordReader('entry', {
  procedureLabel: text('procedureLabel', 'procedureName', 'procedure'),
  side: code('side', 'laterality'),
  urgency: code('urgency', 'priority'),
  /** waiting, scheduled, done; anything else has been taken off the list. */
  status: code('status'),
  waitingDays: number('waitingDays'),
  addedOn: text('addedOn', 'listedOn', 'createdAt'),
  indication: text('indication'),
  decidedByName: person('decidedByName', 'decidedBy'),
  scheduledFor: text('scheduledFor'),
  doneOn: text('doneOn'),
  theatreBookingId: reference('theatreBookingId', 'theatreBooking'),
  removedReason: text('removedReason'),
  readiness: readinessOf,
  followUp: followUpOf,
});
export type SurgicalWaitlistEntry = RecordBy<typeof surgicalWaitlistEntryOf>;

export interface SurgeryProcedure {
  code: string;
  label: string;
  /** Undefined where the server does not tell whether it is done on one of two sides. */
  hasSides?: boolean;
}

const procedureOf = (each: unknown): SurgeryProcedure => {
  const found = inside(each);
  return {
    code: asText(found.code ?? found.value ?? each),
    label: asText(found.label ?? found.name) || asText(found.code ?? each),
    hasSides: typeof found.hasSides === 'boolean' ? found.hasSides : undefined,
  };
};

/** What can be listed, and within how many days each urgency should be operated on. */
export const surgeryCatalogueOf = (answer: Fields) => ({
  procedures: listOf<unknown>(answer.procedures).map(procedureOf),
  targets: Object.fromEntries(
    Object.entries(inside(answer.targets)).flatMap(([urgency, days]) => {
      const count = asNumber(days);
      return count === undefined ? [] : [[urgency, count]];
    }),
  ) as Readonly<Record<string, number>>,
});
export type SurgeryCatalogue = ReturnType<typeof surgeryCatalogueOf>;

/** The entries of an answer, under the names that the clinics use. */
export const waitlistOf = ({ waitlist, waitingList, entries }: Fields): SurgicalWaitlistEntry[] =>
  listOf<Fields>(waitlist ?? waitingList ?? entries).map(surgicalWaitlistEntryOf);

const hasSide = ({ side }: Pick<SurgicalWaitlistEntry, 'side'>) => side !== '' && side !== 'na';

/** "Hernia repair · Left": the side belongs to the name wherever it is asked about or sent. */
export const procedureText = (entry: Pick<SurgicalWaitlistEntry, 'procedureLabel' | 'side'>): string =>
  hasSide(entry) ? `${entry.procedureLabel} · ${SURGERY_SIDES.label(entry.side)}` : entry.procedureLabel;

/** The same in the middle of a question: "Hernia repair (Left)". */
export const procedureInBrackets = (entry: Pick<SurgicalWaitlistEntry, 'procedureLabel' | 'side'>): string =>
  hasSide(entry) ? `${entry.procedureLabel} (${SURGERY_SIDES.label(entry.side)})` : entry.procedureLabel;

export const isOnList = ({ status }: Pick<SurgicalWaitlistEntry, 'status'>): boolean =>
  status === 'waiting' || status === 'scheduled';

/** Nobody has operated within the days that the urgency gives. */
export const isPastTarget = (
  { status, urgency, waitingDays = 0 }: Pick<SurgicalWaitlistEntry, 'status' | 'urgency' | 'waitingDays'>,
  targets: Readonly<Record<string, number>>,
): boolean => status === 'waiting' && targets[urgency] !== undefined && waitingDays > targets[urgency];

export const waitedText = ({ waitingDays }: Pick<SurgicalWaitlistEntry, 'waitingDays'>): string =>
  waitingDays === undefined ? '' : `waiting ${counted(waitingDays, 'day')}`;

export interface ListingForm {
  procedure: string;
  procedureOther: string;
  side: string;
  urgency: string;
  indication: string;
  decidedBy: { userId: string; name: string } | null;
}
export const EMPTY_LISTING: ListingForm = {
  procedure: '',
  procedureOther: '',
  side: '',
  urgency: '',
  indication: '',
  decidedBy: null,
};

const OTHER = 'other';

/** The sides that can be chosen: an operation on one of two never has none. */
export const sidesFor = (procedure: SurgeryProcedure | undefined) =>
  SURGERY_SIDES.options.filter(({ value }) => value !== 'na' || procedure?.hasSides !== true);

export function checkListing(
  form: ListingForm,
  { procedures }: Pick<SurgeryCatalogue, 'procedures'>,
): Partial<Record<keyof ListingForm, string>> {
  const procedure = procedures.find(each => each.code === form.procedure);
  return {
    ...(!form.procedure && { procedure: 'Choose the procedure.' }),
    ...(form.procedure === OTHER && !form.procedureOther.trim() && { procedureOther: 'Name the procedure.' }),
    ...(!form.side && procedure?.hasSides !== false && { side: 'Which side?' }),
    ...(!form.urgency && { urgency: 'How urgent is it?' }),
  };
}

export function listingBody(form: ListingForm, { procedures }: Pick<SurgeryCatalogue, 'procedures'>): Fields {
  const indication = form.indication.trim();
  const isInTheMiddle = procedures.find(each => each.code === form.procedure)?.hasSides === false;
  return {
    procedure: form.procedure,
    ...(form.procedure === OTHER && { procedureOther: form.procedureOther.trim() }),
    side: isInTheMiddle ? 'na' : form.side,
    urgency: form.urgency,
    ...(indication && { indication }),
    ...(form.decidedBy && { decidedBy: form.decidedBy.userId }),
  };
}
