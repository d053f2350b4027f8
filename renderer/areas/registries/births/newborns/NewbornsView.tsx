/*
 * Shows the newborn unit as a capacity banner, a searchable table and a CSV export, and opens the
 * dialogs for cot, vitals and discharge. The stays come from the caller as a loaded value; the
 * search narrows them, byNeed orders them, and the state tab narrows them again. State, weight and
 * filter match are worked out in newbornRules, so table, tabs and file go by the same rules. One
 * piece of state holds the open dialog together with its stay, and a change reported by a dialog
 * reloads both stays and capacity.
 */
import { useState } from 'react';
import type { NicuAdmission } from '#areas/inpatient/services/nicuAdmission';
import {
  byNeed,
  formatVitalNumber,
  NewestNicuValues,
  NicuCapacityBanner,
  NicuCotMapDialog,
  NicuDischargeDialog,
  NicuStayFlags,
  NicuVitalsDialog,
  nicuValues,
  useNicuCapacity,
} from '#areas/inpatient/shared/newborn';
import { useBedRights } from '#areas/inpatient/shared/useBedRights';
import { nameWithMark } from '#core/display/babies';
import { formatWeight } from '#core/display/measures';
import { statusOf } from '#core/http/ApiError';
import { asNumber, asText, idOf } from '#core/kit/answers';
import { formatDateTime, today } from '#core/kit/dates';
import { holdsTyped } from '#core/kit/searchText';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { Tag } from '#ui/badges/Tag';
import { usualColor } from '#ui/badges/usualColors';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { SaveFileButton } from '#ui/files/SaveFileButton';
import { saveCsv } from '#ui/files/saveFile';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { PageCard } from '#ui/page/PageCard';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { PatientCell } from '#ui/people/PatientCell';
import { patientName, patientNumber } from '#ui/people/patientFacts';
import { patientSex } from '#ui/people/patientIdentity';
import type { Navigate } from '#ui/shell/views';
import { CellLines } from '#ui/table/CellLines';
import { twoLines } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import type { BirthRights } from '../../services/birthRights';
import { isUnsentStay } from '../../services/unsentStays';
import type { BirthDesk } from '../birthDesks';
import {
  dayInUnit,
  fitsNicuFilter,
  type NicuCardFilter,
  newbornState,
  newbornWeight,
  weeksAtBirth,
} from './newbornRules';
import type { Newborns } from './useNewborns';

/**
 * A stay with a ward but no bed number shows the ward alone; the fallback needs both to be empty.
 * The search looks through this text too, so typing "No cot" can find babies without a place.
 */
const placeOf = (stay: NicuAdmission) =>
  [stay.wardName, stay.bedNumber].filter(Boolean).join(' · ') || 'No cot yet';
/**
 * Compared with undefined and not tested for truth, so that a number 0 is still formatted and does
 * not turn into "--".
 */
const value = (stay: NicuAdmission, name: string) => {
  const measured = asNumber(stay.latestVitals[name]);
  return measured === undefined ? '--' : formatVitalNumber(measured);
};

const columns: Column<NicuAdmission>[] = [
  {
    id: 'baby',
    title: 'Baby',
    value: stay => patientName(stay.patient),
    cell: stay => (
      <PatientCell patient={stay.patient} mark={<SyncPendingBadge item={stay} showText={false} />} />
    ),
  },
  {
    id: 'cot',
    title: 'Cot',
    value: placeOf,
    cell: twoLines(
      stay => stay.bedNumber || 'No cot yet',
      stay => [dayInUnit(stay), stay.wardName].filter(Boolean).join(' · '),
    ),
  },
  {
    id: 'state',
    title: 'State',
    value: stay => newbornState(stay).text,
    // A baby without a level and one that was merely stable at birth both get the neutral tag.
    // "Critical at birth" keeps its colour, since a bad start remains a reason to look.
    cell: stay => {
      const { level, text, from, isOfBirth } = newbornState(stay);
      // How it was born is no green light.
      const isQuiet = !level || (isOfBirth && level === 'stable');
      return (
        <span className="bn-tags">
          <Tag color={isQuiet ? 'neutral' : usualColor(level)} title={from}>
            {text}
          </Tag>
          <NicuStayFlags admission={stay} />
        </span>
      );
    },
  },
  {
    id: 'values',
    title: 'Newest values',
    width: 250,
    // The feeding method of the newest vitals goes before the one on the stay, which fills in
    // where the reading names none. Time and feeding are joined only as far as they are there.
    cell: stay => {
      const at = asText(stay.latestVitals.recordedAt);
      const concerns = stay.ongoingClinicalConcerns;
      const feeding = asText(stay.latestVitals.feedingMethod) || stay.feedingMethod;
      return (
        <CellLines>
          {concerns && <b className="bn-concern">⚠ {concerns}</b>}
          <NewestNicuValues of={stay} />
          <small>
            {[at && formatDateTime(at), feeding && `Feeding: ${feeding}`].filter(Boolean).join(' · ')}
          </small>
        </CellLines>
      );
    },
  },
  {
    id: 'weight',
    title: 'Weight',
    align: 'right',
    value: stay => newbornWeight(stay).kg,
    // The small line tells when the weight was taken and how far the pregnancy had come, as in
    // "today · 31 wks". An empty part takes its separator with it.
    cell: stay => {
      const { kg, from } = newbornWeight(stay);
      return (
        <CellLines>
          {formatWeight(kg)}
          <small>{[from, weeksAtBirth(stay)].filter(Boolean).join(' · ')}</small>
        </CellLines>
      );
    },
  },
];

/** The file that wards and ministries know, in its own columns. */
const fileColumns = (desk: BirthDesk): Column<NicuAdmission>[] => [
  { id: 'name', title: 'Baby Name', value: stay => patientName(stay.patient) },
  {
    id: 'code',
    title: 'ID/Code',
    value: stay => patientNumber(stay.patient) || stay.admissionNumber || '--',
  },
  { id: 'gender', title: 'Gender', value: stay => patientSex(stay.patient) },
  { id: 'place', title: 'Ward/Bed', value: placeOf },
  { id: 'status', title: 'Status', value: stay => newbornState(stay).text },
  { id: 'rate', title: 'Heart Rate (bpm)', value: stay => value(stay, 'heartRateBpm') },
  { id: 'temperature', title: 'Temperature (°C)', value: stay => value(stay, 'temperatureCelsius') },
  { id: 'oxygen', title: 'SpO2 (%)', value: stay => value(stay, 'oxygenSaturationPercent') },
  {
    id: 'weight',
    title: desk === 'frontdesk' ? 'Current Weight (kg)' : 'Weight',
    // Written with two decimals: 1234 g arrives from newbornWeight as 1.234 and goes into the file
    // as "1.23 Kg".
    value: stay => {
      const { kg } = newbornWeight(stay);
      return kg === undefined ? '--' : `${kg.toFixed(2)} Kg`;
    },
  },
];

/**
 * "Vitals due" cuts across the other states, which follow the level from newbornState. A baby can
 * therefore count under "Vitals due" and "Critical" at once, and one without a level appears under
 * none of the three levels, so the counts need not add up to "All".
 */
const FILTERS: { value: NicuCardFilter; label: string; color?: string }[] = [
  { value: 'all', label: 'All' },
  { value: 'due', label: 'Vitals due', color: 'warning' },
  { value: 'stable', label: 'Stable' },
  { value: 'warning', label: 'Warning' },
  { value: 'critical', label: 'Critical', color: 'critical' },
];

/**
 * The stay is kept as it was when the dialog was opened; reloading the list does not replace it
 * here.
 */
type Opened = { what: 'cot' | 'vitals' | 'discharge'; stay: NicuAdmission };

interface NewbornsViewProps {
  desk: BirthDesk;
  newborns: Newborns;
  rights: BirthRights;
  /**
   * Decides about the right to place babies in beds, and its id goes to the discharge dialog as
   * the clinician.
   */
  user: StoredSessionUser;
  onView: (stay: NicuAdmission) => void;
  onNavigate: Navigate;
}

/** The babies in the newborn unit, whoever needs somebody most first. */
export function NewbornsView(props: NewbornsViewProps) {
  const { desk, newborns, rights, user, onView, onNavigate } = props;
  const { mayPlace } = useBedRights(user);
  const [filter, setFilter] = useState<NicuCardFilter>('all');
  const [search, setSearch] = useState('');
  // Undefined means that no dialog is open, so at most one can be. The vitals dialog is also keyed
  // by the stay's id, so that another baby would start with a fresh form.
  const [opened, open] = useState<Opened>();
  // Loaded apart from the stays, which is why a refresh has to ask for both.
  const { capacity, loading, reload } = useNicuCapacity();
  // Empty also while nothing has been loaded. What must tell that from an empty unit, such as the
  // export button and the counts, looks at newborns.data itself.
  const stays = newborns.data ?? [];
  const found = (stay: NicuAdmission) =>
    holdsTyped(`${patientName(stay.patient)} ${patientNumber(stay.patient)} ${placeOf(stay)}`, search);
  // Sorted before the tab narrows the list: filtering keeps the order, and the doctor's export
  // takes this list in the same order as the table.
  const sought = byNeed(stays.filter(found));
  const shown = sought.filter(stay => fitsNicuFilter(stay, filter));
  // What is typed in the search narrows the file at either desk; the chosen tab does so at the
  // front desk but not at a doctor's.
  const file = useAction(
    () =>
      saveCsv(
        `${desk === 'frontdesk' ? 'NICU_Admissions_Report' : 'NICU_Admissions'}_${today()}.csv`,
        // A doctor's file is of the whole unit, whatever state is looked at.
        desk === 'doctor' ? sought : shown,
        fileColumns(desk),
      ),
    { done: false, failed: 'The list could not be exported.' },
  );
  const close = () => open(undefined);
  // Giving or freeing a cot touches both the list and the capacity. Neither reload is awaited, so
  // the two may arrive at different moments.
  const refresh = () => {
    void newborns.reload();
    void reload();
  };
  // The tab counts run over all stays and not over those found by the search, so typing does not
  // change them. The number without a bed stays undefined, and not 0, until the stays are there.
  return (
    <>
      <div className="bn-cots">
        <NicuCapacityBanner
          capacity={capacity}
          loading={loading}
          unbedded={newborns.data?.filter(stay => !stay.bedId).length}
          onSetupWard={
            desk === 'frontdesk' && rights.isFacilityAdmin
              ? () => onNavigate('bedsManagement', { newWardType: 'nicu' })
              : undefined
          }
          onWardsChanged={refresh}
        />
      </div>
      <PageCard flush>
        <Toolbar
          right={
            <SaveFileButton of={file} disabled={!newborns.data}>
              Export
            </SaveFileButton>
          }
        >
          <SearchBox value={search} onChange={setSearch} placeholder="Baby, number or cot" />
          <ViewTabs
            label="State"
            value={filter}
            onChange={setFilter}
            options={FILTERS.map(each => ({
              ...each,
              count: newborns.data && stays.filter(stay => fitsNicuFilter(stay, each.value)).length,
            }))}
          />
        </Toolbar>
        <ActionError of={file} />
        <Loaded
          from={newborns}
          failed={
            desk === 'doctor' && statusOf(newborns.error) === 403
              ? 'NICU data unavailable for Doctor role.'
              : 'Failed to load NICU admissions.'
          }
          empty="No NICU records found."
        >
          {() => (
            <DataTable
              label="Babies in the NICU"
              people
              rows={shown}
              columns={columns}
              filtered={filter !== 'all' || search !== ''}
              onClearFilters={() => {
                // Tab and search each make the table count as filtered, so both have to be reset.
                setFilter('all');
                setSearch('');
              }}
              critical={stay =>
                newbornState(stay).level === 'critical' ||
                nicuValues(stay).some(({ isCritical }) => isCritical)
              }
              onOpen={onView}
              next={stay =>
                rights.mayMeasure && !isUnsentStay(stay)
                  ? { label: 'Log Vitals', onClick: () => open({ what: 'vitals', stay }) }
                  : undefined
              }
              actions={stay => [
                mayPlace &&
                  !isUnsentStay(stay) &&
                  !stay.bedId && {
                    label: 'Give a cot',
                    // Hands over the first ward of the capacity answer; while that is not loaded,
                    // or names no ward, wardId is undefined.
                    onClick: () => onNavigate('beds', { wardId: capacity?.wards?.[0]?.id }),
                  },
                !isUnsentStay(stay) && {
                  label: 'Show in ward',
                  hint: "Show this baby's cot in the NICU ward",
                  // Stays that isUnsentStay picks out get none of these actions and no "Log
                  // Vitals" either; opening the row is what remains for them.
                  onClick: () => open({ what: 'cot', stay }),
                },
                !isUnsentStay(stay) &&
                  rights.mayDischarge(stay) && {
                    label: 'Discharge',
                    danger: true,
                    // The right to discharge is asked for each stay, unlike mayMeasure, which
                    // holds for the whole table. The click opens the dialog, and the list is
                    // refreshed once that reports the discharge.
                    onClick: () => open({ what: 'discharge', stay }),
                  },
              ]}
            />
          )}
        </Loaded>
      </PageCard>
      {opened?.what === 'cot' && (
        <NicuCotMapDialog
          admission={opened.stay}
          babyName={nameWithMark(patientName(opened.stay.patient), opened.stay.patient)}
          canEditTeam={rights.mayAssignTeam(opened.stay)}
          onChanged={refresh}
          onClose={close}
        />
      )}
      {opened?.what === 'vitals' && (
        <NicuVitalsDialog key={opened.stay._id} admission={opened.stay} onSaved={refresh} onClose={close} />
      )}
      {opened?.what === 'discharge' && (
        <NicuDischargeDialog
          admission={opened.stay}
          clinicianId={idOf(user)}
          onDischarged={refresh}
          onClose={close}
        />
      )}
    </>
  );
}
