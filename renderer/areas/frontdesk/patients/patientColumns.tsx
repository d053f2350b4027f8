import { ED_STATUS_CHIPS } from '#areas/emergency/vocabulary';
import type { DirectoryRow } from '#areas/patients/services/directoryRow';
import { ConditionTag } from '#areas/patients/shared/ConditionTag';
import { AssignedDoctorsCell } from '#areas/patients/shared/care-team/AssignedDoctorsCell';
import {
  describeIdentityBasis,
  getIdentityVerification,
  IDENTITY_VERIFICATION_STATUS,
} from '#areas/patients/shared/identityVerification';
import { nameWithMark } from '#core/display/babies';
import { inCapitals } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { useStoredPicture } from '#ui/documents/viewer/useStoredPicture';
import { CutText } from '#ui/page/CutText';
import { PersonCell } from '#ui/people/PersonCell';
import { patientName } from '#ui/people/patientFacts';
import type { Column } from '#ui/table/tableRules';
import { encounterType } from '../overview/worklist/activePatients';
import { pickAvatarUrl } from '../shared/quick-view/pickAvatarUrl';
import {
  emergencyChip,
  isAdmitted,
  lastVisitText,
  patientFacts,
  patientRowStatus,
  patientStatusBadgeClass,
} from './patientRowRules';

function IdentityMark({ of: row }: { of: DirectoryRow }) {
  const identity = getIdentityVerification(row);
  if (identity.verified) return null;
  const isPartial = identity.status === IDENTITY_VERIFICATION_STATUS.PARTIAL;
  return (
    <span className="pt-identity" title={describeIdentityBasis(identity)}>
      ⚠ {isPartial ? 'Partial ID' : 'Unverified'}
    </span>
  );
}

function Patient({ of: row }: { of: DirectoryRow }) {
  const picture = useStoredPicture(pickAvatarUrl(row));
  return (
    <PersonCell
      name={nameWithMark(patientName(row), row)}
      detail={patientFacts(row)}
      picture={picture.address}
      mark={
        <>
          {row.isRecent && (
            <Tag color={row._isLocal ? 'warning' : 'good'}>{row._isLocal ? 'Not sent yet' : 'Just sent'}</Tag>
          )}
          {!row.isSketch && <IdentityMark of={row} />}
        </>
      }
    />
  );
}

/** Where a long ward takes two lines, the bed's number stays in one. */
function Place({ of: row }: { of: DirectoryRow }) {
  const [ward = '', bed] = (row.place || '—').split(' · ');
  return (
    <span className="pt-place pt-second">
      {ward}
      {bed && (
        <>
          {' · '}
          <span>{bed}</span>
        </>
      )}
    </span>
  );
}

function VisitKind({ of: row }: { of: DirectoryRow }) {
  const { type } = row;
  const chip = emergencyChip(row);
  if (!type) return <Place of={row} />;
  return (
    <span className="pt-two">
      <span>
        <encounterType.Badge of={type} />
        {chip && <ED_STATUS_CHIPS.Badge of={chip} />}
      </span>
      <Place of={row} />
    </span>
  );
}

function Doctor({ of: row }: { of: DirectoryRow }) {
  if (row.doctors.length > 0) return <AssignedDoctorsCell doctors={row.doctors} />;
  if (row.doctorName) return <CutText className="pt-cell-text">{row.doctorName}</CutText>;
  if (!isAdmitted(row)) return <span className="pt-second">{row.isSketch ? '—' : 'Not Assigned'}</span>;
  return (
    <Tag
      color="warning"
      title="This patient was admitted by an admin. Assign a doctor to complete the care team."
    >
      Admin admitted
    </Tag>
  );
}

const columns: Column<DirectoryRow>[] = [
  { id: 'patient', title: 'Patient', value: patientName, cell: row => <Patient of={row} /> },
  { id: 'type', title: 'Type', value: row => row.type, cell: row => <VisitKind of={row} /> },
  { id: 'diagnosis', title: 'Diagnosis', value: row => row.primaryDiagnosis || '—', whole: true },
  { id: 'doctor', title: 'Doctor', cell: row => <Doctor of={row} /> },
  { id: 'lastVisit', title: 'Last visit', value: lastVisitText, cell: lastVisitText },
  {
    id: 'status',
    title: 'Status',
    value: patientRowStatus,
    cell: row => {
      const status = patientRowStatus(row);
      if (row.isSketch || !status) return '—';
      if (row.criticalFindings.length > 0) return <ConditionTag of={row} />;
      return (
        <Tag dot color={row.isDeceased ? 'neutral' : undefined} className={patientStatusBadgeClass(status)}>
          {inCapitals(status)}
        </Tag>
      );
    },
  },
];

/** The server pages and orders the list: sorting one page of it would say nothing. */
export const patientColumns = columns.map(column => ({ ...column, sortable: false }));
