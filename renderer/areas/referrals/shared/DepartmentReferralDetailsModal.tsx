/*
 * Shows one referral between departments in a read-only dialog, with an optional button that leads
 * on to acting on it. Small helpers above the component turn the referral into text: who sent it,
 * which department stands at each end, and what identifies the patient. They work on the referral
 * alone and replace or leave out what it lacks, so a sparse list entry can be shown as well as a
 * full one. Nothing is loaded or kept in state here; the parent opens the dialog by passing a
 * referral and closes it by passing none.
 */
import { Button } from '@mantine/core';
import { IconArrowRight } from '@tabler/icons-react';
import { asText, firstOf } from '#core/kit/answers';
import { formatDateTime, formatDay } from '#core/kit/dates';
import { inCapitals } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { Dialog } from '#ui/dialogs/Dialog';
import { FactList } from '#ui/page/FactList';
import { PersonAvatar } from '#ui/people/PersonAvatar';
import { type IdentifiedPatient, patientBirth, patientMrn, patientSex } from '#ui/people/patientIdentity';
import type { Referral } from '../services/referral';
import { REFERRAL_PRIORITY_STYLES, referralStatusStyle } from '../vocabulary';
import '../referrals.css';

interface DepartmentReferralDetailsModalProps {
  referral: Referral | null | undefined;
  onClose: () => void;
  /** Leads on to the case; only for people who may act. */
  onAct?: () => void;
}

/** Who referred: "Paul Gande · Head Of Department (Surgery)" */
function referrerText({
  referrerName,
  referredByName,
  referringClinician,
  referrerRole,
  fromDepartmentName,
}: Referral): string {
  // The name may sit in any of three places, tried in this order.
  const name = firstOf(referrerName, referredByName, asText(referringClinician?.name));
  // A role or department without a name would say little, so the whole text stays empty.
  if (!name) return '';
  const role = referrerRole ? ` · ${inCapitals(referrerRole)}` : '';
  // Role and department are added independently: a name with a department but no role reads "Name
  // (Surgery)".
  return `${name}${role}${fromDepartmentName ? ` (${fromDepartmentName})` : ''}`;
}

/** Both ends as the department sees them that looks at it. */
function departmentFlow({
  direction,
  fromDepartmentName: from,
  toDepartmentName,
  referredToDepartmentName,
}: Referral): [string, string] {
  // The destination has two possible field names; the dash keeps the arrow from pointing at
  // nothing.
  const to = toDepartmentName || referredToDepartmentName || '—';
  // For an incoming referral the viewer is the destination, so `to` is not used even when it is
  // known.
  if (direction === 'incoming') return [from || 'Another department', 'This department'];
  // With direction "sent" and destination "Surgery" this gives "This department" and "Surgery".
  // Any other direction, or none, names both ends, because the viewer's side is not known.
  return [direction === 'sent' ? 'This department' : from || '—', to];
}

/** What tells two patients of one name apart; lists don't know everybody's sex. */
function identityOf({ patient, patientMrn: mrn }: Referral): string {
  // The order matters: an `mrn` inside `patient` wins over the referral's own. Without a `patient`
  // the spread adds nothing and the number alone identifies.
  const who: IdentifiedPatient = { mrn, ...patient };
  // `patientSex` is asked only when a sex is on record; otherwise the part is falsy and filtered
  // out together with its separator.
  return [patientBirth(who), (who.gender || who.sex) && patientSex(who), patientMrn(who)]
    .filter(Boolean)
    .join(' · ');
}

/** A referral between departments at a glance. */
export function DepartmentReferralDetailsModal({
  referral,
  onClose,
  onAct,
}: DepartmentReferralDetailsModalProps) {
  if (!referral) return null;
  // The default covers only an undefined name; the `||` fallbacks in the markup also catch null
  // and empty ones.
  const { priority, patientName = '', adviceText, adviceGivenAt } = referral;
  const status = referralStatusStyle(referral.status);
  const priorityLabel = REFERRAL_PRIORITY_STYLES.label(priority) || '—';
  const [from, to] = departmentFlow(referral);
  return (
    <Dialog
      title="Referral details"
      onClose={onClose}
      foot={
        <>
          <Button variant="default" onClick={onClose}>
            Close
          </Button>
          {onAct && (
            <Button
              onClick={() => {
                // Closing comes first, so that whatever state the parent sets in `onAct` is set
                // last and is not reset by its close handler.
                onClose();
                onAct();
              }}
            >
              Act on referral →
            </Button>
          )}
        </>
      }
    >
      <div className="rf-fields">
        <div className="rf-flow">
          <PersonAvatar name={patientName || '?'} size={40} />
          <span>
            <b>{patientName || '—'}</b>
            <small>{identityOf(referral)}</small>
            <small>{referral.referralNumber}</small>
          </span>
          <span className="rf-tags">
            <Tag color={REFERRAL_PRIORITY_STYLES.color(priority)}>{priorityLabel}</Tag>
            <Tag color={status.color}>{status.label}</Tag>
          </span>
        </div>
        <div className="rf-flow">
          <span>
            <small>From</small>
            <b>{from}</b>
          </span>
          <IconArrowRight size={18} aria-hidden="true" />
          <span>
            <small>To</small>
            <b>{to}</b>
          </span>
        </div>
        <FactList
          facts={[
            ['Referred by', referrerText(referral)],
            [
              'Clinician',
              firstOf(referral.referredToClinicianName, referral.clinicianName, referral.assigneeName) ?? '—',
            ],
            ['Priority', priorityLabel],
            ['Status', status.label],
            ['Sent', formatDay(firstOf(referral.sentAt, referral.createdAt), 'short')],
            ['Reason for referral', firstOf(referral.reason, referral.reasonShort), true],
            [`Advice given${adviceGivenAt ? ` · ${formatDateTime(adviceGivenAt)}` : ''}`, adviceText, true],
          ]}
        />
      </div>
    </Dialog>
  );
}
