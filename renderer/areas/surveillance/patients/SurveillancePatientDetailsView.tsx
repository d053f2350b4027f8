/*
 * Shows one patient of the surveillance server, with the stay and, if it applies, the death. The
 * row that was clicked gives only the id; the record itself is loaded anew and handed to
 * `PatientFacts`. A row without a usable id leads to no request, but to a message that names the
 * person as far as the row does.
 */
import { ActionIcon } from '@mantine/core';
import { IconArrowLeft } from '@tabler/icons-react';
import { asText, expectRecord, type Fields, firstOf, inside } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { inCapitals } from '#core/kit/words';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageHeader } from '#ui/page/PageHeader';
import { IdentityLine } from '#ui/people/IdentityLine';
import { patientName } from '#ui/people/patientFacts';
import { patientDeath } from '#ui/people/patientIdentity';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { InitialsAvatar, PatientDetailsCard, PatientInfoItem } from './patientBlocks';
import './patients.css';

/**
 * A missing time becomes an empty text and never reaches `formatDateTime`.
 */
const momentText = (value: unknown) => (value ? formatDateTime(asText(value)) : '');
const wordOf = (value: unknown) => inCapitals(asText(value));

/**
 * Reads the loaded record and not the row. Several facts are looked for under two names, such as
 * `wardName` and `ward`, because the answers differ in what they call them.
 */
function PatientFacts({ patient }: { patient: Fields }) {
  // Either sign is enough: what `patientDeath` finds, or the status "deceased". With the status
  // alone there is no text to show, so the heading falls back to "Deceased". The card about the
  // death hangs on the same flag, and its date and cause may then be empty.
  const isDead = Boolean(patientDeath(patient)) || patient.status === 'deceased';
  return (
    <div className="sp-details">
      <header>
        <InitialsAvatar firstName={asText(patient.firstName)} lastName={asText(patient.lastName)} />
        <div>
          <h2>
            {patientName(patient)} {isDead && <em>{patientDeath(patient) || 'Deceased'}</em>}
          </h2>
          <p>
            <IdentityLine of={patient} />
          </p>
        </div>
      </header>
      <PatientDetailsCard title="Stay">
        <PatientInfoItem
          label="Facility"
          value={asText(firstOf(patient.facilityName, inside(patient.facility).name))}
        />
        <PatientInfoItem label="Type" value={asText(firstOf(patient.type, patient.admissionType))} />
        <PatientInfoItem label="Ward" value={asText(firstOf(patient.wardName, patient.ward))} />
        <PatientInfoItem label="Since" value={momentText(patient.admittedAt)} />
        <PatientInfoItem label="Doctor" value={asText(firstOf(patient.doctorName, patient.assignedDoctor))} />
        <PatientInfoItem label="Status" value={wordOf(firstOf(patient.status, patient.condition))} />
      </PatientDetailsCard>
      {isDead && (
        <PatientDetailsCard title="Death">
          <PatientInfoItem
            label="Date"
            value={momentText(firstOf(patient.deceasedDate, patient.dateOfDeath))}
          />
          <PatientInfoItem label="Cause" value={asText(patient.causeOfDeath)} />
          <PatientInfoItem label="Place" value={asText(patient.placeOfDeath)} />
        </PatientDetailsCard>
      )}
    </div>
  );
}

interface SurveillancePatientDetailsViewProps {
  /** A row of a register or a search: all that counts of it is whose it is. */
  patient: Fields;
  /**
   * Called by the arrow in the header, which is there while the record loads, when it fails and
   * when there is none.
   */
  onBack: () => void;
}

/** Who somebody behind the figures is, where they lie and how they are. Whoever looks is logged by the server. */
export function SurveillancePatientDetailsView({ patient, onBack }: SurveillancePatientDetailsViewProps) {
  // Taken as text, so that a number and a missing id can be compared in the same way below.
  const id = asText(patient.id);
  // A dash is what a row shows in place of an id it doesn't have. Without this check it would be
  // sent to the server as if it were one.
  const isKnown = id !== '' && id !== '—';
  // The hook has to run on every render, as React demands, so `when` and not an `if` keeps a row
  // without a record from being asked for. The id as the choice ties the record to its patient.
  const loaded = useLoaded({
    choice: [id],
    when: isKnown,
    // `expectRecord` is given the name "patient" for an answer that wraps the record. The signal
    // lets a request be given up when its answer is no longer wanted.
    load: async signal => expectRecord(await surveillanceApiClient.getPatient(id, { signal }), 'patient'),
  });
  // `isKnown` is checked before `loaded` is used: without an id nothing is requested, so there
  // would be no result to wait for. The name in the message comes from the row, the only source
  // left, and "This patient" stands in if the row has none.
  return (
    <>
      <PageHeader
        title="Patient details"
        back={
          <ActionIcon aria-label="Back to the patients" size="lg" onClick={onBack}>
            <IconArrowLeft size={20} />
          </ActionIcon>
        }
      />
      {isKnown ? (
        <Loaded from={loaded} failed="This patient could not be loaded.">
          {record => <PatientFacts patient={record} />}
        </Loaded>
      ) : (
        <EmptyState
          type="patients"
          title={`${asText(firstOf(patient.name, patient.patientName)) || 'This patient'} has no record yet`}
          description="The facility has registered the event, and not opened a patient record. There is nothing more to show."
        />
      )}
    </>
  );
}
