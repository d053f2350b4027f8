/*
 * Lists the investigations into stock counts and lets a permitted user close an open one. Server
 * rows are turned into one fixed shape while loading, so columns, search and the closing step work
 * without checking for missing fields again. Closing asks for an outcome and findings, fetches a
 * witness if the register is to be adjusted, and then sends the answer. The status steps and the
 * witness each bring a dialog of their own, and both have to be rendered beside the table.
 */
import { asNumber, asText, type Fields, idOf } from '#core/kit/answers';
import { formatDateTime, parseMoment } from '#core/kit/dates';
import { vocabulary } from '#ui/badges/vocabulary';
import { useWitness } from '#ui/clinical/WitnessDialog';
import { ActionError } from '#ui/data/ActionError';
import { statusActionOf } from '#ui/dialogs/statusActions';
import { useStatusActions } from '#ui/dialogs/useStatusActions';
import { badgeColumn, twoLines } from '#ui/table/columns';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { type FilteredHere, useRegister } from '#ui/table/useRegister';
import { pharmacyService } from '../services/pharmacyService';
import { NOT_PERMITTED, usePharmacyCapabilities } from '../services/usePharmacyCapabilities';
import { needWitness, witnessedBy } from './witnessing';

interface Investigation {
  id: string;
  medicine: string;
  /**
   * Stays undefined when the server names no number, which keeps "not known" apart from a real
   * balance of 0.
   */
  expected?: number;
  counted?: number;
  discrepancy: number;
  status: string;
  openedAt: string;
  openedBy: string;
  /** Of whoever counted: "one ampoule broken". */
  notes: string;
  outcome: string;
  findings: string;
  closedBy: string;
}

/**
 * Fills the gaps of a server row. A row without a status counts as open and can therefore be
 * closed; a missing discrepancy becomes 0, and the opening time falls back on the time of
 * creation.
 */
const investigationOf = (row: Fields): Investigation => ({
  id: idOf(row),
  medicine: asText(row.medicineName) || 'Unknown drug',
  expected: asNumber(row.expectedBalance),
  counted: asNumber(row.countedQuantity),
  discrepancy: asNumber(row.discrepancy) ?? 0,
  status: asText(row.status).toLowerCase() || 'open',
  openedAt: asText(row.openedAt) || asText(row.createdAt),
  openedBy: asText(row.openedByName),
  notes: asText(row.notes),
  outcome: asText(row.outcome),
  findings: asText(row.findings),
  closedBy: asText(row.closedByName),
});

const STATUSES = vocabulary({ open: ['Open'], closed: ['Closed'] });
const OUTCOMES = [
  { value: 'explained', label: 'Explained: the register stands' },
  { value: 'adjusted', label: 'Confirmed: the register takes over what was counted' },
] as const;

/**
 * Adds the plus that number formatting leaves out: 3 gives "+3", -2 gives "-2" and 0 gives "0".
 */
const signed = (count: number) => `${count > 0 ? '+' : ''}${count.toLocaleString('en')}`;

const columns: Column<Investigation>[] = [
  {
    id: 'medicine',
    title: 'Drug',
    value: row => row.medicine,
    cell: twoLines(
      row => row.medicine,
      row => row.notes,
    ),
  },
  {
    id: 'counted',
    title: 'Counted',
    // Counted 8 with 10 expected reads "8 of 10"; without an expected number it reads "8 of —". A
    // count of 0 is still written as 0, since the dash replaces missing values alone.
    value: row => [row.counted, row.expected].map(count => count?.toLocaleString('en') ?? '—').join(' of '),
    align: 'right',
    width: 110,
  },
  {
    id: 'difference',
    title: 'Difference',
    value: row => signed(row.discrepancy),
    align: 'right',
    width: 110,
  },
  {
    id: 'opened',
    title: 'Opened',
    value: row => parseMoment(row.openedAt),
    cell: row => (
      <span className="ui-whole">
        {[formatDateTime(row.openedAt), row.openedBy].filter(Boolean).join(' · ')}
      </span>
    ),
  },
  badgeColumn('status', 'Status', row => row.status, STATUSES, { width: 100 }),
  {
    id: 'findings',
    title: 'Findings',
    value: row => [row.findings, row.closedBy].filter(Boolean).join(' — '),
    whole: true,
  },
];

const HERE: FilteredHere<Investigation, object> = {
  // The search text holds the drug and the findings; the notes under the drug name are not part of
  // it.
  textOf: row => `${row.medicine} ${row.findings}`,
  limit: 500,
  which: 'newest',
};

/** Counts that did not agree with the register, until somebody has found out why. */
export function Investigations() {
  const { permissions } = usePharmacyCapabilities();
  const witness = useWitness(pharmacyService.witnessVerify);
  const register = useRegister({
    load: async (query, signal) => {
      const page = await pharmacyService.getInvestigations(query, signal);
      return { ...page, rows: page.rows.map(investigationOf) };
    },
    here: HERE,
    size: 25,
    changes: ['controlled-logs'],
  });
  const close = statusActionOf<Investigation>()({
    label: 'Close investigation',
    tone: 'main',
    warn: row => `${row.medicine}: ${signed(row.discrepancy)} against the register. Closing it is final.`,
    ask: {
      outcome: { kind: 'choice', label: 'Outcome', options: OUTCOMES },
      findings: { kind: 'reason', label: 'What was found out', min: 10 },
    },
    needsConnection: true,
    send: async (row, { outcome, findings }) => {
      // Adjusting changes the register, so it takes a second person; an explained difference
      // leaves the register alone and goes without one. The witness is awaited before the request,
      // so if that step throws, the investigation stays open.
      const second =
        outcome === 'adjusted'
          ? witnessedBy(
              await needWitness(
                witness,
                `Adjust the register of ${row.medicine} by ${signed(row.discrepancy)}`,
              ),
            )
          : {};
      return pharmacyService.closeInvestigation(row.id, { outcome, findings, ...second });
    },
    done: 'Investigation closed',
  });
  const steps = useStatusActions<Investigation>({ about: row => row.medicine, reload: register });
  return (
    <>
      <ActionError of={steps} />
      <Register
        of={register}
        label="Investigations"
        columns={columns}
        search="Drug or finding"
        marked={row => row.status === 'open' && 'Discrepancy'}
        next={row => {
          // A closed row offers no step. An open one shows the step to everybody, but disabled and
          // with a hint for those who may not approve write-offs.
          if (row.status !== 'open') return undefined;
          const [step] = steps.rowActions(row, [close]);
          return permissions.canApproveWriteOff
            ? step
            : step && { ...step, disabled: true, hint: NOT_PERMITTED };
        }}
        empty="No count has ever disagreed with the register"
      />
      {steps.dialog}
      {witness.dialog}
    </>
  );
}
