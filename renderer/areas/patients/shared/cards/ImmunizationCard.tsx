/*
 * Turns one immunization record into a card. The code reads each fact from whichever of several
 * fields is filled, joins the remaining facts into short lines, and hands the date, status tag,
 * title and foot to VisitCard for the layout. Lines with nothing to say are left out, so a sparse
 * record gives a short card.
 */
import type { Immunization } from '#areas/registries/services/registryService';
import { asText, firstOf, isRecord } from '#core/kit/answers';
import { dateOnly, formatDay } from '#core/kit/dates';
import { inCapitals } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { firstRaised, immunizationStatus, keyOf } from './cardVocabulary';
import { VaccineGivenByChip } from './VaccineGivenByChip';
import { VisitCard } from './VisitCard';

/** Doses are given on a calendar day, though the day may be sent as midnight UTC. */
const dayText = (value: unknown) => formatDay(dateOnly(asText(value)) || asText(value), 'numeric', '--');

/** "Measles-rubella — Dose 1 of 2", "Hepatitis B — birth dose" */
function vaccineTitle(record: Immunization): string {
  // A dose that is not all digits is already a phrase and is shown as it stands. With dose 1 and
  // series 2 the text ends in "Dose 1 of 2"; with no series, in "Dose 1". An empty dose leaves the
  // bare name, even when a series is known.
  const name = firstOf(record.vaccineName, record.vaccineCode) ?? 'Vaccine';
  const dose = asText(firstOf(record.doseNumber));
  const series = asText(firstOf(record.seriesTotal));
  if (dose && !/^\d+$/.test(dose)) return `${name} — ${dose}`;
  return name + (dose && ` — Dose ${dose}${series && ` of ${series}`}`);
}

export function ImmunizationCard({ record }: { record: Immunization }) {
  // The key has to be in the form of the vocabulary's keys, so that "Not-Done" is found as
  // "not_done". An unknown status keeps its own wording on the tag, or "Recorded" when it has
  // none.
  const status = keyOf(firstOf(record.status, record.fhirStatus));
  const isKnown = immunizationStatus.has(status);
  const given = firstOf(record.administeredDate, record.occurrenceDateTime, record.createdAt);
  // Empty parts are dropped before joining, so a separator stands only between two parts that
  // exist.
  const where = [inCapitals(record.route), record.site].filter(Boolean);
  const batch = [
    record.manufacturer,
    record.lotNumber && `Lot: ${record.lotNumber}`,
    record.expirationDate && `Expires: ${dayText(record.expirationDate)}`,
  ].filter(Boolean);
  // Only a record with a name gives the "Given by" line; a bare text or number here is passed
  // over.
  const by = record.administeredBy;
  return (
    <VisitCard
      item={record}
      date={dayText(given)}
      chip={
        <Tag color={isKnown ? immunizationStatus.color(status) : 'info'}>
          {isKnown ? immunizationStatus.label(status) : firstRaised(record.status) || 'Recorded'}
        </Tag>
      }
      title={vaccineTitle(record)}
      foot={record.nextDueDate && `Next due: ${dayText(record.nextDueDate)}`}
    >
      {isRecord(by) && by.name && (
        <p className="pc-line">
          Given <VaccineGivenByChip name={by.name} role={by.role} />
        </p>
      )}
      {where.length > 0 && <p className="pc-line">{where.join(' · ')}</p>}
      {batch.length > 0 && <p className="pc-line">{batch.join(' · ')}</p>}
      {record.notes && <p className="pc-line">{record.notes}</p>}
      {record.hasAdverseReaction && (
        <p className="pc-line pc-warning">
          AEFI Reported{record.adverseReactions && `: ${record.adverseReactions}`}
        </p>
      )}
    </VisitCard>
  );
}
