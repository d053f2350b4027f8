/*
 * Shows one patient in a drawer beside the list. The id found in the opened row drives several
 * loads side by side: the whole patient, the present visit, the allergies and the quick view
 * record. Who and where the patient is appears without waiting for that record; vital signs and
 * facts follow once it is there. The record also names the sources that failed, and the facts use
 * this to tell "nothing recorded" from "not known".
 */
import { Button, Skeleton } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { type ReactNode, useMemo } from 'react';
import { awaited, usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { usePatientRecord } from '#areas/patients/services/usePatientRecord';
import { PatientPicture } from '#areas/patients/shared/PatientPicture';
import { type PresentVisit, whereNow } from '#areas/patients/shared/presentVisit';
import { usePresentVisit } from '#areas/patients/shared/usePresentVisit';
import { useWholePatient } from '#areas/patients/shared/useWholePatient';
import { VitalChip } from '#areas/patients/shared/vitals/VitalsChips';
import { vitalTilesOf } from '#areas/patients/shared/vitals/vitalSeverity';
import type { Fields } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { Below } from '#ui/data/Below';
import { LoadFailed, Oldness } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { SideDrawer } from '#ui/dialogs/SideDrawer';
import { FactList } from '#ui/page/FactList';
import { AllergyNote } from '#ui/people/AllergyNote';
import { PatientWarningTags } from '#ui/people/PatientWarningTags';
import { patientName } from '#ui/people/patientFacts';
import { patientBirth, patientDeath, patientMrn, patientSex } from '#ui/people/patientIdentity';
import { loadPatientQuickView, patientIdOfRow, type QuickViewList } from './loadPatientQuickView';
import type { PatientQuickViewRecord, QuickViewSource } from './quickViewRecord';
import './quick-view.css';

interface PatientQuickViewProps {
  /** The row of the list that was opened. */
  row: object;
  /**
   * Decides which fields of the row are tried for the record's id: "patients" tries patientId
   * first, "dashboard" does not look at it.
   */
  list: QuickViewList;
  onClose: () => void;
  /** Opens the whole record. */
  onOpenProfile?: (row: Fields) => void;
  /** Further buttons, before the one to the record. */
  actions?: ReactNode;
}

/**
 * Words for the warning about failed sources, put after "Could not be loaded:". The Record type
 * makes the compiler ask for a wording when a source is added.
 */
const SOURCES: Record<QuickViewSource, string> = {
  patient: 'the patient’s record',
  summary: 'the clinical summary',
  history: 'the latest vital signs',
  orders: 'the prescribed medicines',
  conditions: 'the list of illnesses',
};

/** Who a patient is, where they lie, what they have and take, without leaving the list. Mount it to open it. */
export function PatientQuickView({
  row: opened,
  list,
  onClose,
  onOpenProfile,
  actions,
}: PatientQuickViewProps) {
  const row = opened as Fields;
  // Empty when the row names no record. Loading the quick view then throws, and the drawer shows
  // that failure instead of facts that look like "none".
  const id = patientIdOfRow(row, list);
  // Puts the record's id over the row's own _id, which may be a different one in the "patients"
  // list. The memo keeps the same object between renders as long as row and id stay the same.
  const known = useMemo(() => ({ ...row, _id: id }), [row, id]);
  const patient = useWholePatient(known);
  const warnings = usePatientRecord(id);
  const visit = usePresentVisit(id, row);
  // Loads again for another id. One failed request does not end up in loaded.error: it is listed
  // in record.notLoaded, so a record can be shown and still have gaps.
  const loaded = useLoaded({
    choice: [id],
    load: signal => loadPatientQuickView(id, signal),
    changes: ['patients', 'patient-vitals', 'medications', 'conditions'],
  });
  const record = loaded.data;
  // Asked for the whole patient, not for the bare row. The allergies have their own retry, apart
  // from the one for the quick view.
  const { allergies, onRetry } = usePatientAllergies(patient);
  const name = patientName(patient);
  // The death is left out here and joined on in the subtitle; parts that are empty are dropped
  // there, so no stray dots remain.
  const facts = [patientBirth(patient), patientSex(patient), patientMrn(patient)];

  return (
    <SideDrawer
      title={name}
      sub={[...facts, patientDeath(patient)].filter(Boolean).join(' · ')}
      onClose={onClose}
      foot={
        <>
          {actions}
          <Button variant="default" onClick={onClose}>
            Close
          </Button>
          {onOpenProfile && <Button onClick={() => onOpenProfile(row)}>Open full record</Button>}
        </>
      }
    >
      {loaded.error && !record ? (
        <LoadFailed
          error={loaded.error}
          what="The rest of this patient’s record could not be loaded."
          onRetry={loaded.reload}
          busy={loaded.refreshing}
        />
      ) : null}
      {record && <Oldness from={loaded} />}
      {record && record.notLoaded.length > 0 && (
        <div className="qv-missing" role="alert">
          <IconAlertTriangle size={16} />
          <span>Could not be loaded: {record.notLoaded.map(source => SOURCES[source]).join(', ')}.</span>
          <Button
            variant="subtle"
            size="compact-xs"
            color="yellow.9"
            onClick={loaded.reload}
            loading={loaded.refreshing}
          >
            Try again
          </Button>
        </div>
      )}
      <div className="qv-who">
        <PatientPicture name={name} photo={patient.profilePhoto} size={48} />
        <div>
          {/* An outpatient lies nowhere: that is no gap in the record. */}
          <b>{whereNow(patient, visit) || 'Not in a ward'}</b>
          <span>{visit && VISITS[visit.type]}</span>
        </div>
      </div>
      <div className="qv-allergies">
        <AllergyNote state={allergies} onRetry={onRetry} />
        <PatientWarningTags patient={patient} />
      </div>
      {record ? (
        <Below of={[awaited(allergies), warnings]}>
          <section className="qv-vitals" aria-label="Last vital signs">
            <Signs of={record} owner={{ ...patient, stayBegan: visit?.began }} />
          </section>
          <FactList facts={FACTS.map(fact => [fact.label, worded(record, fact), fact.wide])} />
        </Below>
      ) : (
        loaded.loading && <Skeleton height={280} radius="md" />
      )}
    </SideDrawer>
  );
}

/**
 * Keyed by the visit's type, so a new type does not compile until it has a short form here.
 */
const VISITS: Record<PresentVisit['type'], string> = { inpatient: 'IPD', emergency: 'ED', outpatient: 'OPD' };

interface Fact {
  label: string;
  value: (record: PatientQuickViewRecord) => string;
  /** Said only when every one of its sources has answered. */
  none?: string;
  /**
   * The sources that can fill this fact. Keep it in step with what buildQuickView reads: a source
   * left out here could fail and the fact would still read "none".
   */
  from: readonly QuickViewSource[];
  wide?: boolean;
}

/**
 * Shown in this order. A fact without its own "none" shows a dash when it is empty, so a missing
 * phone number is not reported as a finding.
 */
const FACTS: readonly Fact[] = [
  { label: 'Diagnosis', value: record => record.diagnosis, from: ['patient', 'summary'], wide: true },
  {
    label: 'Current medicines',
    value: record => record.medications,
    none: 'None recorded',
    from: ['orders'],
    wide: true,
  },
  {
    label: 'Chronic conditions',
    value: record => record.chronicConditions,
    none: 'None recorded',
    from: ['patient', 'conditions'],
    wide: true,
  },
  { label: 'Recent procedure', value: record => record.procedure, from: ['patient', 'summary'] },
  { label: 'Past clinic', value: record => record.pastClinic, from: ['patient', 'summary'] },
  {
    label: 'Past medicines',
    value: record => record.pastMedications,
    none: 'None recorded',
    from: ['orders'],
  },
  { label: 'Phone', value: record => record.phoneNumber, from: ['patient', 'summary'] },
  { label: 'Lives in', value: record => record.location, from: ['patient', 'summary'] },
];

/** What a fact says; a field that is empty because its source failed never reads "none". */
function worded(record: PatientQuickViewRecord, { value, none = '—', from }: Omit<Fact, 'label'>): string {
  // Text wins over a failed source: what one source delivered is shown even when another of the
  // same fact is missing.
  const text = value(record);
  if (text) return text;
  // One failed source is enough. With no chronic conditions found, the patient loaded and the
  // conditions failed, this says "Could not be loaded"; had both answered, it would say "None
  // recorded".
  return from.some(source => record.notLoaded.includes(source)) ? 'Could not be loaded' : none;
}

interface SignsProps {
  of: PatientQuickViewRecord;
  /**
   * Taken from vitalTilesOf itself, so the two cannot drift apart. The caller adds when the
   * present stay began.
   */
  owner: Parameters<typeof vitalTilesOf>[1];
}

/** Judged by the age, so that what is dangerous doesn't look like the rest. */
function Signs({ of: { signs, vitals }, owner }: SignsProps) {
  // Without separate signs there is just the summary's text, cut at its dots into plain tags.
  // These are not judged by age.
  if (!signs) return vitals.split(' · ').map(sign => <Tag key={sign}>{sign}</Tag>);
  // A sign without a value keeps its place as a plain tag with a dash, so that a gap is seen and
  // not mistaken for a normal reading.
  return vitalTilesOf(signs, owner).map(tile =>
    tile.shown === undefined ? (
      <Tag key={tile.key}>{`${tile.chip} —`}</Tag>
    ) : (
      <VitalChip key={tile.key} of={tile} />
    ),
  );
}
