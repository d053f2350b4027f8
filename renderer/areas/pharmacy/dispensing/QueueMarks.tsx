/*
 * Puts the tags of one queue row side by side, from a death on record to a change that still waits
 * to be synced. Each tag has its own test from the queue rules, so several can show at once and
 * their order here is the order on screen. A medicine without a prescribed amount counts as 0
 * prescribed and so never gets an owing tag.
 */
import { Tag } from '#ui/badges/Tag';
import { usualColor } from '#ui/badges/usualColors';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { patientDeath } from '#ui/people/patientIdentity';
import type { PharmacyPrescriptionRow } from '../services/prescriptionRows';
import type { RecalledStockKeys } from '../services/recalledStock';
import { closedWord, holdsRecalled, isHeld, needsAcknowledging, urgentWord } from './queueRules';

/** "14/28 dispensed — 14 owing", for each medicine of which a part was handed out: named where there are several. */
const partTexts = ({ lines }: PharmacyPrescriptionRow): string[] =>
  lines
    .filter(({ dispensed, prescribed = 0 }) => dispensed > 0 && prescribed > dispensed)
    .map(
      ({ name, dispensed, prescribed = 0 }) =>
        `⚠ ${lines.length > 1 ? `${name}: ` : ''}${dispensed}/${prescribed} dispensed — ${prescribed - dispensed}\u00a0owing`,
    );

interface QueueMarksProps {
  of: PharmacyPrescriptionRow;
  recalls: RecalledStockKeys;
}

/** What makes a prescription of the queue unlike the others. */
export function QueueMarks({ of: row, recalls }: QueueMarksProps) {
  // Kept as a word, not a flag: it is the tag's text, and one value of it, "Referred Out", also
  // brings an explaining title.
  const closed = closedWord(row);
  const death = patientDeath(row.person);
  return (
    <>
      {death && <Tag color="critical">{death}</Tag>}
      {row.isUrgent && <Tag color={usualColor(urgentWord(row))}>{urgentWord(row)}</Tag>}
      {holdsRecalled(row, recalls) && <Tag color="critical">⚠ RECALLED</Tag>}
      {needsAcknowledging(row) && <Tag color="warning">⚠ Acknowledge override</Tag>}
      {partTexts(row).map(text => (
        <Tag key={text} color="warning">
          {text}
        </Tag>
      ))}
      {isHeld(row) && <Tag>On hold</Tag>}
      {closed && (
        <Tag title={closed === 'Referred Out' ? 'Sent to external pharmacy' : undefined}>{closed}</Tag>
      )}
      <SyncPendingBadge item={row} />
    </>
  );
}
