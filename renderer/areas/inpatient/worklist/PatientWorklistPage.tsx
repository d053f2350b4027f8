/*
 * Shows the patients who are in the hospital as a table with tabs and a search, and opens two
 * dialogs from it: the latest vital signs and the discharge. useRegister loads the rows through
 * loadWorklist with the tab as a filter, and the columns and actions read each row through the
 * helpers of activePatients. Which dialog is open is held as the row it concerns, so closing one
 * sets that state back to undefined. A finished discharge reloads the register, and opening a row
 * leads to the patient's profile.
 */
import { Box, Button, Text } from '@mantine/core';
import { useMemo, useState } from 'react';
import type { ActivePatient } from '#areas/patients/services/activePatient';
import { AllergyTags } from '#areas/patients/shared/AllergyTags';
import { ConditionTag, dangerOf, isInDanger } from '#areas/patients/shared/ConditionTag';
import { VitalsChips, VitalsTileGrid } from '#areas/patients/shared/vitals/VitalsChips';
import { vitalsSnapshotOf } from '#areas/patients/shared/vitals/vitalSeverity';
import { allergyState } from '#core/clinical/allergyState';
import { asText } from '#core/kit/answers';
import { formatDateTime, formatTime, isToday } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { usualColor } from '#ui/badges/usualColors';
import { Dialog } from '#ui/dialogs/Dialog';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import { patientAge, patientName, patientNumber } from '#ui/people/patientFacts';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import { patientColumn } from '#ui/table/columns';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { useRegister } from '#ui/table/useRegister';
import { DischargeDialog } from '../shared/inpatientDialogs';
import {
  canBeDischarged,
  genderText,
  keyOf,
  loadWorklist,
  placeOf,
  statusText,
  stayOfRow,
  WORKLIST_TABS,
} from './activePatients';

const snapshotOf = (row: ActivePatient) => vitalsSnapshotOf(row.latestVitals);
/**
 * Adds the beginning of the visit to the row's own fields. The chips in the table and the tiles in
 * the dialog both take their owner from here, so they work from the same facts.
 */
const ownerOf = (row: ActivePatient) => ({
  ...row,
  stayBegan: row.visit.began,
});

/**
 * The opener of the dialog is passed in, so the columns can be built outside the component and
 * still reach its state.
 */
const columnsFor = (showVitals: (row: ActivePatient) => void): Column<ActivePatient>[] => [
  patientColumn(row => row, {
    // The same test decides the colour of the next action and what the status cell shows, so the
    // three agree within a row.
    mark: row => isInDanger(row) && <span title="Critical">{'\u26A0\uFE0F'}</span>,
  }),
  { id: 'gender', title: 'Sex', value: row => genderText(row.gender) },
  {
    id: 'encounter',
    title: 'Encounter',
    value: placeOf,
    // `value` holds the place alone; the type of the encounter is added only in the cell, as 'OPD'
    // where the row names none.
    cell: row => (
      <>
        <Tag color={usualColor(row.type || 'OPD')}>{row.type || 'OPD'}</Tag>
        <Text span display="block" size="xs" c="gray.7" className="ui-whole">
          {placeOf(row)}
        </Text>
      </>
    ),
  },
  {
    id: 'vitals',
    title: 'Vitals',
    width: 196,
    cell: row => (
      // Two beside each other, or the rows of the gravest patients grow to a hand's breadth.
      <Box miw={164}>
        <VitalsChips snapshot={snapshotOf(row)} owner={ownerOf(row)} onMore={() => showVitals(row)} />
      </Box>
    ),
  },
  {
    id: 'allergies',
    title: 'Allergies',
    // The flags may be one value or a list, and wrapping and flattening makes a list of either:
    // 'Latex' and ['Latex'] both give 'Latex', while ['Latex', 'Penicillin'] gives 'Latex,
    // Penicillin'.
    value: row => [row.allergyFlags].flat().map(asText).join(', '),
    cell: row => <AllergyTags of={allergyState({ listed: row.allergyFlags })} />,
  },
  {
    id: 'next',
    title: 'Next action',
    value: row => row.nextAction,
    cell: row =>
      row.nextAction ? <Tag color={isInDanger(row) ? 'critical' : 'info'}>{row.nextAction}</Tag> : '--',
  },
  {
    id: 'status',
    title: 'Status',
    value: row => statusText(row.status),
    // For somebody in danger the condition takes the place of the status in the cell, while
    // `value` keeps the status text.
    cell: row =>
      isInDanger(row) ? <ConditionTag of={row} /> : <Tag color="neutral">{statusText(row.status)}</Tag>,
  },
];

interface PatientWorklistPageProps extends ScreenProps {
  /**
   * Null, undefined and options without a tab come to the same: the filter is given as 'all'.
   */
  initialOptions?: { tab?: string } | null;
}

/** Everybody who is in the hospital now, and what comes next for them. */
export function PatientWorklistPage(props: PatientWorklistPageProps) {
  const { user, onNavigate, onLogout, initialOptions } = props;
  // Both states keep the row as it was when chosen, so a reload of the register does not change
  // what an open dialog is about.
  const [viewed, view] = useState<ActivePatient>();
  const [leaving, setLeaving] = useState<ActivePatient>();
  // Built once. `view` is a state setter, which React keeps the same between renders, so the empty
  // list of dependencies holds.
  const columns = useMemo(() => columnsFor(view), []);
  // With { tab: 'ipd' } the register gets 'ipd' as its filter and no name; without a tab it is
  // called 'active patients' and gets 'all'. Rows are keyed by keyOf and not by the patient's id,
  // because one patient may stand there with several visits.
  const register = useRegister({
    name: initialOptions?.tab ? undefined : 'active patients',
    load: loadWorklist,
    filters: { tab: initialOptions?.tab ?? 'all' },
    size: 15,
    ordered: true,
    changes: ['patients', 'admissions', 'emergency', 'encounters'],
    rowKey: keyOf,
  });
  // Hands on row.source and not the row itself, the same field that stayOfRow gives to the
  // discharge as its patient.
  const openProfile = (row: ActivePatient) => onNavigate('patientDetails', row.source);
  return (
    <AdminDashboardShell
      user={user}
      activePage="patients"
      breadcrumbItems={['Patients', 'Active patients']}
      onNavigate={onNavigate}
      onLogout={onLogout}
    >
      <PageHeader title="Active patients" detail="Everybody who is in the hospital now" />
      <Register
        of={register}
        label="Active patients"
        columns={columns}
        people
        search="Name or patient number"
        critical={dangerOf}
        onOpen={openProfile}
        actions={row => [
          canBeDischarged(row) && { label: 'Discharge', danger: true, onClick: () => setLeaving(row) },
        ]}
        empty="No patients in the hospital"
      >
        <ViewTabs label="Patients" options={WORKLIST_TABS} {...register.field('tab')} />
      </Register>
      {viewed && (
        <VitalsDialog
          row={viewed}
          onOpenProfile={() => openProfile(viewed)}
          onClose={() => view(undefined)}
        />
      )}
      {leaving && (
        <DischargeDialog
          stay={stayOfRow(leaving)}
          onDischarged={() => void register.reload()}
          onClose={() => setLeaving(undefined)}
        />
      )}
    </AdminDashboardShell>
  );
}

/**
 * The dialog keeps no state of its own: the page mounts it with a row and takes it away again in
 * onClose.
 */
interface VitalsDialogProps {
  row: ActivePatient;
  onOpenProfile: () => void;
  onClose: () => void;
}

/** All of somebody's latest vital signs. */
function VitalsDialog({ row, onOpenProfile, onClose }: VitalsDialogProps) {
  // Undefined without a snapshot or without a time in it; the heading then leaves out when the
  // values were recorded.
  const at = snapshotOf(row)?.recordedAt;
  const { ward, bed } = row.visit;
  // Ward and bed fall away together with their words: ward 'B' without a bed gives only 'Ward B',
  // so no bare 'Bed' gets into the line under the title.
  const place = [ward && `Ward ${ward}`, bed && `Bed ${bed}`].filter(Boolean);
  return (
    <Dialog
      title={patientName(row)}
      sub={[patientNumber(row), patientAge(row), genderText(row.gender), ...place]
        .filter(Boolean)
        .join(' · ')}
      onClose={onClose}
      foot={<Button onClick={onOpenProfile}>View Patient Profile</Button>}
    >
      <h3>
        LATEST VITALS{' '}
        {at && (
          <small>
            {isToday(at) ? `Recorded today, ${formatTime(at)}` : `Recorded ${formatDateTime(at)}`}
          </small>
        )}
      </h3>
      <VitalsTileGrid snapshot={snapshotOf(row)} owner={ownerOf(row)} />
    </Dialog>
  );
}
