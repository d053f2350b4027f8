import { Tag } from '#ui/badges/Tag';
import { PatientCell } from '#ui/people/PatientCell';
import { patientName } from '#ui/people/patientFacts';
import { hospitalNumbers, labPatient, listedLabPatient, type OfPerson } from './labIdentity';
import './requests.css';

/** An order that came from an outside diagnostics provider. */
export const EdpBadge = () => (
  <Tag color="info" title="External diagnostics provider">
    EDP
  </Tag>
);

/** The patient of a request or sample in a list. */
export const LabPatientCell = ({ of, external = false }: { of: OfPerson; external?: boolean }) => (
  <PatientCell patient={listedLabPatient(of)} under={hospitalNumbers(of)} mark={external && <EdpBadge />} />
);

export const labPatientName = (of: OfPerson): string => patientName(labPatient(of));
