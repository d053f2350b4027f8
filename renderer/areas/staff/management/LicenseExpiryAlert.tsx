import { IconAlertTriangle, IconChevronDown } from '@tabler/icons-react';
import { useId, useState } from 'react';
import { formatDay } from '#core/kit/dates';
import { Row, Rows } from '#ui/page/Rows';
import type { StaffMember } from '../services/staffMember';
import { LicenceTag } from './StaffList';
import { type LicenseExpiryEntry, licenceSummary } from './staffGroups';

interface LicenseExpiryAlertProps {
  entries: readonly LicenseExpiryEntry[];
  onOpen: (person: StaffMember) => void;
}

/** Whose licence has run out or soon will; nothing where nobody's has. */
export function LicenseExpiryAlert({ entries, onOpen }: LicenseExpiryAlertProps) {
  const [isOpen, setOpen] = useState(false);
  const list = useId();
  if (entries.length === 0) return null;
  const [expired, soon] = licenceSummary(entries);
  return (
    <div className="smg-licences">
      <button type="button" aria-expanded={isOpen} aria-controls={list} onClick={() => setOpen(!isOpen)}>
        <IconAlertTriangle size={18} aria-hidden />
        <span>
          {expired && <b>{expired}</b>}
          {expired && soon && ' · '}
          {soon} — renew to stay compliant
        </span>
        <IconChevronDown size={18} aria-hidden data-open={isOpen || undefined} />
      </button>
      {isOpen && (
        <div id={list}>
          <Rows label="Licences" rows={entries} pageSize={10}>
            {({ person, ...licence }) => (
              <Row
                key={person._id}
                title={person.name || 'Staff member'}
                detail={[
                  person.role || person.designation,
                  person.specialization,
                  person.employeeId && `EMP ${person.employeeId}`,
                  person.licenseNumber,
                  `${licence.expired ? 'Expired' : 'Expires'} ${formatDay(licence.expiryDate)}`,
                ]
                  .filter(Boolean)
                  .join(' · ')}
                critical={licence.expired}
                onOpen={() => onOpen(person)}
              >
                <LicenceTag of={licence} />
              </Row>
            )}
          </Rows>
        </div>
      )}
    </div>
  );
}
