/*
 * Lists what was recorded for one patient on the facility's own forms, with a bar above it for
 * filling in another. Each row leads to one of three outcomes: the entry opens in the recorder, a
 * restricted one asks for a break-glass reason first, or it stays closed to this user. Two pieces
 * of state, one for the open entry and one for the locked entry, decide which dialog is mounted.
 * Saving in the bar or the recorder, and a granted access, all reload the same list.
 */
import { Button, Checkbox, Select, Text } from '@mantine/core';
import { IconLock } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { statusOf } from '#core/http/ApiError';
import { asText } from '#core/kit/answers';
import { byHospitalClock } from '#core/kit/dates';
import { inWords } from '#core/kit/words';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { PageCard } from '#ui/page/PageCard';
import { Toolbar } from '#ui/page/Toolbar';
import type { IdentifiedPatient } from '#ui/people/patientIdentity';
import { momentColumn } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { type CustomFormPatientEntry, customFormsService } from '../services/customFormsService';
import { placesOfEncounter } from '../services/formPlaces';
import { entryState, entryStatus, touchpointLabel } from '../vocabulary';
import { CustomFormEntryRecorder } from './CustomFormEntryRecorder';
import { DepartmentBreakGlassDialog } from './DepartmentBreakGlassDialog';
import { PatientFormsBar, useHasCustomForms } from './PatientFormsBar';

export interface PatientFormsTabProps {
  patientId: string;
  encounterId?: string;
  encounterType?: string;
  admissionId?: string;
  departmentId?: string;
  patient?: IdentifiedPatient;
  /** Nothing more is recorded of this patient. */
  readOnly?: boolean;
}

type Entry = CustomFormPatientEntry;

/**
 * A restricted entry shows its department instead of the place where it was filled in. Otherwise
 * the parts are joined and empty ones dropped: "Chart" and "Inpatient" give "Chart · Inpatient",
 * and an unknown place still shows a dash.
 */
function placeOf({ restricted, restrictedDepartment, touchpoint, encounterType }: Entry): string {
  if (restricted) return restrictedDepartment ?? '—';
  return [touchpointLabel(touchpoint) || '—', inWords(encounterType)].filter(Boolean).join(' · ');
}

/**
 * Kept outside the component because these columns depend on nothing but the entry. The column
 * with the button needs the component's state setters and is appended in PatientForms.
 */
const columns: readonly Column<Entry>[] = [
  momentColumn('when', 'When', entry => byHospitalClock(entry.submittedAt), { width: 160 }),
  {
    id: 'form',
    title: 'Form',
    value: entry => entry.formName,
    cell: entry => (
      <span>
        {asText(entry.formName) || entry.formCode}
        {entry.restricted && (
          <span className="fb-restricted" title="Only this department's team can read it">
            <IconLock size={12} aria-hidden="true" /> Restricted entry ({entry.restrictedDepartment})
          </span>
        )}
      </span>
    ),
  },
  { id: 'where', title: 'Where', value: placeOf },
  { id: 'by', title: 'Recorded by', value: entry => asText(entry.submittedByName) || '—' },
  {
    id: 'status',
    title: 'Status',
    value: entryState,
    cell: entry => (
      // One below the other: side by side they push the button that opens the entry out of sight.
      <span className="fb-states">
        <entryStatus.Badge of={entryState(entry)} />
        <SyncPendingBadge item={entry} />
      </span>
    ),
  },
];

/** Nobody who may not read them is told how many there are. */
async function loadEntries(
  patientId: string,
  includeHistory: boolean,
  signal: AbortSignal,
): Promise<Entry[]> {
  try {
    return await customFormsService.patientEntries(patientId, { includeHistory }, signal);
  } catch (error) {
    // A refusal for lack of rights reads as an empty list, so the user sees the same text as for a
    // patient without entries. Every other error is thrown on, so that the page can say that
    // loading failed.
    if (statusOf(error) === 403) return [];
    throw error;
  }
}

/**
 * Stands for no filter, both as an option of the select and as the fallback when the chosen form
 * is not in the list.
 */
const ALL = 'all';

/** Everything that was filled in for one patient on the facility's own forms, and a way to fill one. */
export function PatientFormsTab(props: PatientFormsTabProps) {
  // The check sits in a component of its own so that the hooks of PatientForms, and with them the
  // requests, do not start at all where the feature is off.
  if (useHasCustomForms()) return <PatientForms {...props} />;
  return <Text size="sm">Facility forms are not part of this facility's level.</Text>;
}

function PatientForms(props: PatientFormsTabProps) {
  // What remains in place is the encounter, admission, department and patient, spread as a whole
  // into the bar. A new prop on this tab therefore reaches the bar too unless it is taken out
  // here.
  const { patientId, readOnly = false, ...place } = props;
  const [includeHistory, setIncludeHistory] = useState(false);
  const [form, setForm] = useState(ALL);
  const [opened, setOpened] = useState<Entry>();
  // The restricted entry for which a reason is being asked; it moves over to opened once access is
  // granted.
  const [locked, setLocked] = useState<Entry>();
  const entries = useLoaded({
    choice: [patientId],
    view: [includeHistory],
    load: signal => loadEntries(patientId, includeHistory, signal),
    changes: ['custom-form-entries'],
    // Others write here too.
    every: 60_000,
  });

  // One option for each form code, however many entries it has. A later entry overwrites the name
  // but keeps the first one's position: entries A "Falls", B "Pain", A "Falls risk" give the
  // options "Falls risk" and "Pain". An entry without a name is listed under its code.
  const forms = new Map(
    (entries.data ?? []).map(entry => [entry.formCode, asText(entry.formName) || entry.formCode]),
  );
  // The chosen form can drop out of the list, for instance when corrected entries are hidden
  // again. The filter then shows all forms instead of an empty table, and since form itself is not
  // reset, the choice returns when such an entry does.
  const chosen = forms.has(form) ? form : ALL;
  // The empty dependency list is sound because the cells use only state setters, which React keeps
  // the same between renders. The table thus gets the same columns array each time; a cell that
  // read props or other state would need it listed as a dependency.
  const withSteps = useMemo((): Column<Entry>[] => {
    // Pairs the button's label with the setter it calls. An unrestricted entry goes straight to
    // the recorder, a restricted one to the reason dialog if this user may break the glass, and
    // undefined means that there is no step to offer.
    const step = (entry: Entry) => {
      if (!entry.restricted) return ['Open', setOpened] as const;
      return entry.canBreakGlass ? (['Break glass…', setLocked] as const) : undefined;
    };
    const cell = (entry: Entry) => {
      // The empty array lets the destructuring work when there is no step; the label is then
      // undefined and plain text replaces the button.
      const [label, act] = step(entry) ?? [];
      if (!label) return <Text size="sm">Department only</Text>;
      return (
        <Button variant="default" size="compact-sm" onClick={() => act?.(entry)}>
          {label}
        </Button>
      );
    };
    return [...columns, { id: 'open', title: '', width: 130, align: 'right', cell }];
  }, []);

  return (
    <>
      {!readOnly && (
        <PatientFormsBar
          touchpoint="patient.chart"
          also={['patient.registration', ...placesOfEncounter(place.encounterType)]}
          title="Fill a form"
          patientId={patientId}
          {...place}
          onChange={entries.reload}
        />
      )}
      <PageCard title="Facility forms" count={entries.data?.length} flush>
        <Toolbar
          right={
            <Checkbox
              size="sm"
              label="Include corrected and entered-in-error"
              checked={includeHistory}
              onChange={event => setIncludeHistory(event.currentTarget.checked)}
            />
          }
        >
          <Select
            aria-label="Filter by form"
            w={260}
            allowDeselect={false}
            data={[
              { value: ALL, label: 'All forms' },
              ...[...forms].map(([value, label]) => ({ value, label })),
            ]}
            value={chosen}
            onChange={value => setForm(value ?? ALL)}
          />
        </Toolbar>
        <Loaded
          from={entries}
          failed="The patient's forms could not be loaded."
          empty="No facility forms recorded for this patient yet."
        >
          {rows => (
            <DataTable
              label="Facility forms"
              rows={chosen === ALL ? rows : rows.filter(({ formCode }) => formCode === chosen)}
              columns={withSteps}
              pageSize={25}
            />
          )}
        </Loaded>
      </PageCard>
      {opened && (
        <CustomFormEntryRecorder
          formCode={opened.formCode}
          formName={asText(opened.formName) || opened.formCode}
          entryId={opened.id}
          readOnly={readOnly}
          // An entry stays its own patient's, wherever the page has gone since.
          patientId={asText(opened.patientId) || patientId}
          ctx={{
            touchpoint: opened.touchpoint,
            encounterId: opened.encounterId,
            encounterType: opened.encounterType,
            departmentId: opened.departmentId,
          }}
          onClose={() => setOpened(undefined)}
          onSaved={entries.reload}
        />
      )}
      {locked && (
        <DepartmentBreakGlassDialog
          entryId={locked.id}
          department={locked.restrictedDepartment}
          onClose={() => setLocked(undefined)}
          onGranted={() => {
            // Clearing the locked entry unmounts the reason dialog, so it does not stand beside
            // the recorder that opens next.
            setLocked(undefined);
            // Not awaited: the list is fetched again in the background while the entry opens at
            // once. In an emergency the reader does not wait for the table.
            void entries.reload();
            // Opens from the row already held, since the recorder needs only its ids, form and
            // place. The flag is lifted on this copy alone; the row in the table changes when the
            // reload brings it.
            setOpened({ ...locked, restricted: false });
          }}
        />
      )}
    </>
  );
}
