import { Alert, Button, Checkbox, Text } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { awaited, usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { useWholePatient } from '#areas/patients/shared/useWholePatient';
import { areStillLoading } from '#core/clinical/allergyState';
import { counted } from '#core/display/counts';
import type { Fields } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { MedicineLine } from '#ui/clinical/MedicineLine';
import { Below } from '#ui/data/Below';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { PatientTitle } from '#ui/people/PatientBar';
import { notTold, ownAllergyWarnings } from '../dispensing/queueRules';
import { countText } from '../services/countedUnits';
import { NOT_CHECKED } from '../services/medicineChecks';
import { pharmacyService } from '../services/pharmacyService';
import type { PharmacyPrescriptionRow } from '../services/prescriptionRows';
import { blocksApproval, byGravity, cdsAlertTier } from './cdsAlertTier';

interface PrescriptionReviewProps {
  row: PharmacyPrescriptionRow;
  /** The same in the list of now, which may be half a minute old. */
  listed: PharmacyPrescriptionRow;
  busy: boolean;
  onApprove: (orderIds: string[]) => void;
  onReturn: (orderIds: string[]) => void;
  onClose: () => void;
}

/** All that a pharmacist looks at before a prescription may be dispensed. */
export function PrescriptionReview(props: PrescriptionReviewProps) {
  const { row, listed, busy, onApprove, onReturn, onClose } = props;
  const opened = useMemo((): Fields => ({ ...row.person, _id: row.patientId }), [row]);
  const patient = useWholePatient(opened);
  const { allergies } = usePatientAllergies(patient);
  // A potassium or a pregnancy that became known since speaks against it, too, also while it is open.
  const looked = useLoaded({
    choice: [row.id],
    load: async signal => (await pharmacyService.getPendingPrescription(row, signal)) ?? null,
    changes: ['orders', 'prescriptions'],
  });
  const now = looked.data ?? listed;
  const isUnread = Boolean(looked.error) || looked.fromCache;
  const [left, setLeft] = useState<readonly string[]>([]);
  const [cleared, setCleared] = useState<ReadonlySet<string>>();
  const chosen = row.lines.filter(line => line.orderId && !left.includes(line.orderId));
  const known = chosen.flatMap(line => ownAllergyWarnings(line, allergies));
  const own = notTold(
    known,
    now.detectedIssues.map(issue => issue.detail),
  );
  const issues = [
    ...own.map(detail => ({ tier: 'contraindicated', detail })),
    ...byGravity(now.detectedIssues),
  ];
  const blocks = blocksApproval(now) || own.length > 0;
  // What has come up since the box was ticked is not settled with it.
  const isCleared = cleared !== undefined && issues.every(({ detail }) => cleared.has(detail));
  // Nobody has reviewed it before all that speaks against it is there.
  const isChecking = looked.loading || areStillLoading(allergies);
  const mayApprove = !isChecking && chosen.length > 0 && (!blocks || isCleared);
  const chosenIds = chosen.map(line => line.orderId);
  const howMany = chosen.length === row.lines.length ? '' : ` ${chosen.length} of ${row.lines.length}`;
  const tick = (orderId: string, on: boolean) =>
    setLeft(on ? left.filter(each => each !== orderId) : [...left, orderId]);
  return (
    <Dialog
      title={<PatientTitle title={`Review ${row.rxId}`} patient={patient} allergies={allergies} />}
      size={720}
      busy={busy}
      onClose={onClose}
      onSubmit={() => mayApprove && onApprove(chosenIds)}
      foot={
        <>
          <Button variant="default" onClick={onClose} disabled={busy}>
            Close
          </Button>
          <Text role="status" size="sm" c="dimmed" mr="auto">
            {isChecking && 'Checking allergies and interactions…'}
          </Text>
          <Button
            variant="default"
            onClick={() => onReturn(chosenIds)}
            disabled={busy || chosen.length === 0}
          >
            Return{howMany}
          </Button>
          <Button type="submit" loading={busy} disabled={!mayApprove}>
            Approve{howMany}
          </Button>
        </>
      }
    >
      {/* With them the head may need a second line. */}
      <Below of={[awaited(allergies), looked]}>
        {isUnread && (
          <Alert role="alert" color="warning" py={8} mb="sm" icon={<IconAlertTriangle size={18} />}>
            <b>{NOT_CHECKED}:</b> what became known in the last minutes may be missing here.{' '}
            <Button size="compact-xs" variant="default" loading={looked.refreshing} onClick={looked.reload}>
              Try again
            </Button>
          </Alert>
        )}
        <Text size="sm" c="dimmed" mb="sm">
          from {row.doctor} · {row.department} · {formatDateTime(row.createdAtRaw)}
        </Text>
        {issues.length > 0 && (
          <ul className="rx-issues" aria-label="Found by decision support">
            {issues.map(({ tier, detail }) => {
              const { key, label, block } = cdsAlertTier(tier);
              return (
                <li key={tier + detail} data-grave={block || undefined}>
                  <Tag color={block ? 'critical' : key === 'minor' ? 'info' : 'warning'}>{label}</Tag>
                  <span>{detail}</span>
                </li>
              );
            })}
          </ul>
        )}
        {row.overrideReason && (
          <Text size="sm" mb="sm">
            The prescriber went on against it: “{row.overrideReason}”
          </Text>
        )}
        {row.lines.map(line => (
          <div className="rx-line" key={line.orderId || line.name}>
            <Checkbox
              aria-label={line.name}
              checked={chosen.includes(line)}
              disabled={!line.orderId || row.lines.length === 1}
              onChange={event => tick(line.orderId, event.currentTarget.checked)}
            />
            <MedicineLine of={line.facts} />
            <Text size="sm" fw={600}>
              {line.prescribed === undefined ? 'Quantity not given' : countText(line.prescribed, line.unit)}
              {line.repeats !== undefined && `, ${counted(line.repeats, 'repeat')}`}
            </Text>
          </div>
        ))}
      </Below>
      {blocks && (
        <Checkbox
          my="md"
          checked={isCleared}
          onChange={event =>
            setCleared(event.currentTarget.checked ? new Set(issues.map(({ detail }) => detail)) : undefined)
          }
          label="I have settled this with the prescriber"
        />
      )}
    </Dialog>
  );
}
