import { Button, Table } from '@mantine/core';
import { IconBed, IconCircleX, IconSquareCheck, IconUsers } from '@tabler/icons-react';
import type { CSSProperties, ReactNode } from 'react';
import { inCapitals } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { usualColor } from '#ui/badges/usualColors';
import { RegisterFrame, type RegisterInputs } from './RegisterFrame';
import type { BirthTableRow, DeathTableRow, NicuCardRow, PatientTableRow } from './registerRules';
import { SignedImage } from './SignedImage';

/** Whoever is opened: a row, with the identifier of the patient or none. */
export type OpenedPatient = { id: string | null; name?: string } & object;

const Who = ({ name, img }: { name: string; img?: string }) => (
  <span className="sp-who">
    <SignedImage name={name} src={img} size={28} />
    <b>{name}</b>
  </span>
);

const View = ({ of, onClick }: { of: string; onClick: () => void }) => (
  <Button size="compact-xs" variant="default" aria-label={`View ${of}`} onClick={onClick}>
    View
  </Button>
);

const TypeTag = ({ type }: { type: string }) => <Tag color={usualColor(type) ?? 'neutral'}>{type}</Tag>;

const PATIENT_TABS = ['IPD Patients', 'OPD Patients', 'ED Patients'] as const;
export type PatientTab = (typeof PATIENT_TABS)[number];

interface SurveillancePatientsTableProps extends RegisterInputs<PatientTab> {
  rows: readonly PatientTableRow[];
  onViewPatient: (patient: OpenedPatient) => void;
}

export const SurveillancePatientsTable = ({
  rows,
  onViewPatient,
  ...frame
}: SurveillancePatientsTableProps) => (
  <RegisterFrame
    {...frame}
    title="All Patients"
    icon={<IconUsers size={18} aria-hidden />}
    placeholder="Search by name /Velto ID"
    tabs={PATIENT_TABS}
    facilityTypes={5}
    columns={['Name', 'Patient ID', 'Age', 'Type', 'Doctor', 'Status', 'Action']}
    isEmpty={rows.length === 0}
  >
    {rows.map(row => (
      <Table.Tr key={row.id}>
        <Table.Td>
          <Who {...row} />
        </Table.Td>
        <Table.Td>{row.mrn}</Table.Td>
        <Table.Td>{row.age}</Table.Td>
        <Table.Td>
          <TypeTag type={row.type} />
        </Table.Td>
        <Table.Td>{row.doctor}</Table.Td>
        <Table.Td>{inCapitals(row.status)}</Table.Td>
        <Table.Td>
          <View of={row.name} onClick={() => onViewPatient(row)} />
        </Table.Td>
      </Table.Tr>
    ))}
  </RegisterFrame>
);

const BIRTH_TABS = ['Overview', 'NICU Dashboard'] as const;
export type BirthTab = (typeof BIRTH_TABS)[number];

const BANDS: Readonly<Record<string, [text: string, background: string]>> = {
  Critical: ['#B91C1C', '#FEF2F2'],
  Warning: ['#92400E', '#FFFBEB'],
  Stable: ['#065F46', '#DCFCE7'],
};
const UNKNOWN: [string, string] = ['#475569', '#F1F5F9'];

/** A child in a newborn unit. */
export function NicuPatientCard({
  patient,
  onView,
}: {
  patient: NicuCardRow;
  onView: (patient: OpenedPatient) => void;
}) {
  const [color, background] = BANDS[patient.status] ?? UNKNOWN;
  return (
    <article className="sp-nicu" style={{ '--tone': color, '--tint': background } as CSSProperties}>
      <header>
        <SignedImage name={patient.name} src={patient.img} size={40} />
        <div>
          <b>{patient.name}</b>
          <small>
            {patient.mrn} • {patient.location}
          </small>
          <small>
            <IconUsers size={13} aria-hidden /> {patient.gender} <IconBed size={13} aria-hidden />{' '}
            {patient.bed}
          </small>
        </div>
      </header>
      <p>
        <em>{patient.status}</em> <Tag>{patient.hospital}</Tag>
      </p>
      <dl>
        <div>Day {patient.dayInNicu} in NICU</div>
        <div>
          Weight : <b>{patient.weight}</b>
        </div>
        <div>
          Heart Rate : <b>{patient.heartRate}</b>
        </div>
        <div>
          Temperature : <b>{patient.temp}</b>
        </div>
      </dl>
      <View of={patient.name} onClick={() => onView({ ...patient, id: patient.patientId })} />
    </article>
  );
}

interface BirthsTableProps extends RegisterInputs<BirthTab> {
  rows: readonly BirthTableRow[];
  nicuPatients: readonly NicuCardRow[];
  /** Above the children in newborn units: that they are loading, failed, old, or none. */
  nicuNotice: ReactNode;
  onViewPatient: (patient: OpenedPatient) => void;
}

export function BirthsTable({ rows, nicuPatients, nicuNotice, onViewPatient, ...frame }: BirthsTableProps) {
  const cards = frame.activeTab === 'NICU Dashboard' && (
    <div className="sp-nicus">
      {nicuNotice}
      {nicuPatients.map(patient => (
        <NicuPatientCard key={patient.id || patient.mrn} patient={patient} onView={onViewPatient} />
      ))}
    </div>
  );
  return (
    <RegisterFrame
      {...frame}
      title="All Births"
      icon={<IconSquareCheck size={18} aria-hidden />}
      placeholder="Search by name / Birth ID"
      tabs={BIRTH_TABS}
      facilityTypes={3}
      columns={['Name', 'Birth ID', 'Age', 'Time', 'Date', 'Administered By', 'Action']}
      isEmpty={rows.length === 0}
      instead={cards || undefined}
    >
      {rows.map(row => (
        <Table.Tr key={row.id}>
          <Table.Td>
            <Who {...row} />
          </Table.Td>
          <Table.Td>{row.mrn}</Table.Td>
          <Table.Td>{row.age}</Table.Td>
          <Table.Td>{row.time}</Table.Td>
          <Table.Td>{row.date}</Table.Td>
          <Table.Td>{row.admin}</Table.Td>
          <Table.Td>
            <View of={row.name} onClick={() => onViewPatient({ ...row, id: row.patientId })} />
          </Table.Td>
        </Table.Tr>
      ))}
    </RegisterFrame>
  );
}

const DEATH_TABS = ['All', 'IPD', 'ED', 'NICU'] as const;
export type DeathTab = (typeof DEATH_TABS)[number];

interface DeathsTableProps extends RegisterInputs<DeathTab> {
  rows: readonly DeathTableRow[];
  onViewPatient: (patient: OpenedPatient) => void;
}

export const DeathsTable = ({ rows, onViewPatient, ...frame }: DeathsTableProps) => (
  <RegisterFrame
    {...frame}
    title="All Deaths"
    icon={<IconCircleX size={18} aria-hidden />}
    placeholder="Search deaths / ID"
    tabs={DEATH_TABS}
    facilityTypes={3}
    columns={['Name', 'Patient ID', 'Type', 'Age', 'Timestamp', 'Cause of Death', 'Body Status', 'Action']}
    isEmpty={rows.length === 0}
  >
    {rows.map(row => (
      <Table.Tr key={row.id}>
        <Table.Td>
          <Who {...row} />
        </Table.Td>
        <Table.Td>{row.mrn}</Table.Td>
        <Table.Td>
          <TypeTag type={row.type} />
        </Table.Td>
        <Table.Td>{row.age}</Table.Td>
        <Table.Td>{row.time}</Table.Td>
        <Table.Td>{row.cause}</Table.Td>
        <Table.Td>{inCapitals(row.status)}</Table.Td>
        <Table.Td>
          <View of={row.name} onClick={() => onViewPatient({ ...row, id: row.patientId })} />
        </Table.Td>
      </Table.Tr>
    ))}
  </RegisterFrame>
);
