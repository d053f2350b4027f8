/*
 * Shows who lies in an intensive care or neonatal unit now, and which stays one patient has had
 * there. The register loads the board of a department and unit, reads it through unitBoardOf and
 * feeds tiles and a table from it; the panel does the like for one enrolment through unitStaysOf.
 * Both are written once and take the unit as a prop, which goes into the request as well as into
 * the words and columns. The exported wrappers at the end fix that prop.
 */
import { Box, Button, Text } from '@mantine/core';
import { useState } from 'react';
import { getSupportFacility } from '#areas/departments/services/departmentCalls';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { bedManagementLiveUpdates } from '#areas/inpatient/services/bedNews';
import { reasonText } from '#areas/inpatient/shared/newborn';
import { IcuAdmissionsScreen } from '#areas/inpatient/shared/unitScreens';
import { nameWithMark } from '#core/display/babies';
import { formatDay } from '#core/kit/dates';
import { Below } from '#ui/data/Below';
import { Loaded } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useLive } from '#ui/data/useLive';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { StatTiles } from '#ui/page/StatTiles';
import { patientName } from '#ui/people/patientFacts';
import { Awaited } from '#ui/shell/screen';
import { CellLines } from '#ui/table/CellLines';
import { twoLines } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import type { SpecialtyPanelProps, SpecialtyRegisterProps } from '../shared/clinicTypes';
import { useSpecialtyLoad } from '../shared/useSpecialtyLoad';
import { type UnitStay, unitBoardOf, unitStaysOf } from './emergencyRecords';
import { openEnrolment } from './openEnrolment';

/**
 * Sent to the server as it stands and also the key into WORDS, so a new unit needs its words
 * there. The checks below treat whatever is not 'icu' as neonatal.
 */
type Unit = 'icu' | 'neonatal';

/** Why somebody came there. */
const reasonOf = (unit: Unit, { admissionDiagnosis, admissionReason }: UnitStay) =>
  unit === 'icu'
    ? admissionDiagnosis || admissionReason || '—'
    : admissionReason
      ? reasonText(admissionReason)
      : '—';

/**
 * Gives a list and not a text, so that callers can add to it or join it themselves. Only undefined
 * is left out: 31 weeks without a weight gives just "31 w", and neither gives an empty list.
 */
const bornText = ({ gestationalAgeWeeks, admissionWeightGrams }: UnitStay): string[] => [
  ...(gestationalAgeWeeks === undefined ? [] : [`${gestationalAgeWeeks} w`]),
  ...(admissionWeightGrams === undefined ? [] : [`${admissionWeightGrams} g`]),
];

/**
 * For intensive care this is the latest severity score: a type "sofa" with a total of 8 reads
 * "SOFA 8". A total of 0 is kept as a real score, and only a lacking one becomes a dash.
 */
function stateText(unit: Unit, stay: UnitStay): string {
  if (unit === 'icu')
    return stay.latestSeverity
      ? `${stay.latestSeverity.scoreType.toUpperCase()} ${stay.latestSeverity.totalScore ?? '—'}`
      : 'No score';
  // The first score decides whether Apgar is shown at all. With 7 and no second score it reads
  // "Apgar 7/—".
  const apgar =
    stay.apgarScore1 === undefined ? [] : [`Apgar ${stay.apgarScore1}/${stay.apgarScore5 ?? '—'}`];
  // 31 weeks, 1480 g and scores of 7 and 9 give "31 w · 1480 g · Apgar 7/9". When nothing is known
  // the join gives an empty text, which turns into the dash.
  return [...bornText(stay), ...apgar].join(' · ') || '—';
}

const columnsOf = (unit: Unit): Column<UnitStay>[] => [
  { id: 'bed', title: 'Bed', value: row => row.bedNumber || '—', width: 100 },
  {
    id: 'patient',
    title: 'Patient',
    value: patientName,
    cell: twoLines(
      row => <b>{nameWithMark(patientName(row), row)}</b>,
      row => row.admissionNumber,
    ),
  },
  {
    id: 'reason',
    title: 'Reason',
    value: row => reasonOf(unit, row),
    // The cell adds a baby's ongoing concerns in small print; the column's value stays the bare
    // reason.
    cell: row => (
      <CellLines>
        {reasonOf(unit, row)}
        {unit === 'neonatal' && row.ongoingClinicalConcerns && <small>{row.ongoingClinicalConcerns}</small>}
      </CellLines>
    ),
  },
  {
    id: 'state',
    title: unit === 'icu' ? 'Severity' : 'At birth',
    value: row => stateText(unit, row),
    width: 220,
  },
  {
    id: 'since',
    title: 'In the unit',
    width: 200,
    // The value is the time of admission itself and the cell words it. As text, "day 10" would
    // come before "day 2".
    value: row => row.admittedAt,
    cell: row => `day ${row.daysInUnit ?? '—'} · since ${formatDay(row.admittedAt)}`,
  },
];

const WORDS = {
  icu: {
    title: 'Intensive care',
    note: 'Everyone admitted to the unit at this facility now. Admissions, vitals and discharges are on the ICU screens.',
    occupied: 'Patients in ICU',
  },
  neonatal: {
    title: 'Neonatal unit',
    note: 'Everyone admitted to the unit at this facility now. Care is recorded on Birth & Child → NICU.',
    occupied: 'Babies in NICU',
  },
} as const;

/** Who lies in a unit now, also after somebody was moved a minute ago. */
export function CriticalCareUnitRegister({
  departmentId,
  onSelect,
  user,
  unit,
}: SpecialtyRegisterProps & { unit: Unit }) {
  // Nothing sets this back to false, so the admissions screen stays once it has been opened. Until
  // then it is not rendered at all.
  const [isOpen, setIsOpen] = useState(false);
  // The unit belongs to the choice because the two units have different boards. The names under
  // changes cover enrolments and beds as well as the records of both units, whichever of them is
  // shown.
  const board = useLoaded({
    choice: [departmentId, unit],
    load: async signal =>
      unitBoardOf(await departmentWorkspaceService.criticalBoard(departmentId, { unit }, signal)),
    changes: [
      ...['enrolments', 'admissions', 'allocations', 'beds'],
      ...['nicu-admissions', 'icuAdmissions', 'icuSeverityScores'],
    ],
  });
  // Bed moves come by this second way, beside the changes named above, and reload the same board.
  useLive(bedManagementLiveUpdates, { refresh: board.reload });
  const words = WORDS[unit];
  return (
    <>
      <Loaded from={board} failed="The unit could not be loaded.">
        {({ count, patients }) => {
          // A count that the answer lacks shows as 0. The colour is given only when there is
          // something to warn of: 0 deaths stay plain, 2 deaths get 'warning'.
          const figure = (label: string, name: string, color?: string) => ({
            label,
            value: count(name) ?? 0,
            color: count(name) ? color : undefined,
          });
          // Built for either unit but put among the tiles only for the neonatal one.
          const born = [
            figure('Preterm (< 37 w)', 'preterm'),
            figure('Very low birth weight (< 1500 g)', 'veryLowBirthWeight', 'warning'),
          ];
          return (
            <>
              <StatTiles
                flat
                tiles={[
                  figure(words.occupied, 'occupied'),
                  ...(unit === 'neonatal' ? born : []),
                  figure('Discharged (30 days)', 'discharged30d'),
                  figure('Deaths (30 days)', 'deaths30d', 'warning'),
                ]}
              />
              <PageCard title={words.title} count={patients.length} flush>
                <Text size="sm" c="gray.7" px="md" py="xs">
                  {words.note}
                </Text>
                <DataTable<UnitStay>
                  label={words.title}
                  people
                  rows={patients}
                  columns={columnsOf(unit)}
                  empty="The unit is empty."
                  onOpen={row => openEnrolment(row, onSelect)}
                  openLabel=""
                />
              </PageCard>
            </>
          );
        }}
      </Loaded>
      {unit === 'icu' &&
        !getSupportFacility() &&
        (isOpen ? (
          <Box mt="lg">
            <Awaited fallback={<SkeletonRows />}>
              <IcuAdmissionsScreen isPart user={user} onNavigate={() => {}} onLogout={() => {}} />
            </Awaited>
          </Box>
        ) : (
          <Below of={[board]}>
            <Button mt="md" variant="default" onClick={() => setIsOpen(true)}>
              Open the ICU admissions screen
            </Button>
          </Below>
        ))}
    </>
  );
}

/**
 * For the table of a single patient, which therefore names neither patient nor bed and begins with
 * the admission.
 */
const admissionColumns = (unit: Unit): Column<UnitStay>[] => [
  {
    id: 'came',
    title: 'Admitted',
    value: row => row.admittedAt,
    width: 200,
    cell: twoLines(
      row => formatDay(row.admittedAt),
      row => row.admissionNumber,
    ),
  },
  {
    id: 'reason',
    title: 'Reason',
    value: row => reasonOf(unit, row),
    cell: row => (
      <CellLines>
        {reasonOf(unit, row)}
        {unit === 'neonatal' && <small>{bornText(row).join(' · ')}</small>}
      </CellLines>
    ),
  },
  {
    id: 'state',
    title: 'State',
    width: 260,
    // A stay that is not active shows its status in words with the day of discharge, so that
    // "moved_out" would read "moved out" before the date.
    value: row =>
      row.status === 'active'
        ? `In the unit · day ${row.daysInUnit ?? '—'}`
        : `${row.status.replaceAll('_', ' ')} ${formatDay(row.dischargedAt)}`,
  },
];

/** A patient's stays in the unit. */
export function CriticalCareUnitPanel({
  departmentId,
  enrolment,
  unit,
}: SpecialtyPanelProps & { unit: Unit }) {
  // The request and the dependencies below both spread this pair, which keeps them in step. As a
  // constant tuple it has a fixed length, and TypeScript needs that to spread it into separate
  // parameters.
  const of = [departmentId, enrolment._id] as const;
  const stays = useSpecialtyLoad(
    async signal => unitStaysOf(await departmentWorkspaceService.criticalPatient(...of, { unit }, signal)),
    [...of, unit],
  );
  return (
    <PageCard title={WORDS[unit].title} count={stays.data?.length} flush>
      <Loaded from={stays} failed="The stays in the unit could not be loaded.">
        {rows => (
          <DataTable<UnitStay>
            label="Admissions to the unit"
            rows={rows}
            columns={admissionColumns(unit)}
            empty="No admissions to the unit here."
          />
        )}
      </Loaded>
    </PageCard>
  );
}

/**
 * The unit stands after the spread props here and in the three wrappers below, so nothing passed
 * in can replace it.
 */
export const IntensiveCareRegister = (props: SpecialtyRegisterProps) => (
  <CriticalCareUnitRegister {...props} unit="icu" />
);
export const NewbornUnitRegister = (props: SpecialtyRegisterProps) => (
  <CriticalCareUnitRegister {...props} unit="neonatal" />
);
export const IntensiveCarePanel = (props: SpecialtyPanelProps) => (
  <CriticalCareUnitPanel {...props} unit="icu" />
);
export const NewbornUnitPanel = (props: SpecialtyPanelProps) => (
  <CriticalCareUnitPanel {...props} unit="neonatal" />
);
