/*
 * Turns a stock answer into a status line and, when the medicine is short, into similar medicines
 * to swap to and other places that have it. Fetching and checking happen outside; the panel sorts
 * the alternatives by their warnings and reports a choice through `onSwap`. Allergy matches go
 * into a sentence instead of being offered.
 */
import { UnstyledButton } from '@mantine/core';
import type {
  PrescribingAvailability,
  SimilarMedicine,
} from '#areas/pharmacy/services/medicationOrdersService';
import { NOT_CHECKED } from '#areas/pharmacy/services/medicineChecks';
import { wordedDose } from '#core/clinical/medicineFacts';
import { asNumber } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import {
  alternativeReason,
  heldBackText,
  isAllergy,
  needsAlternatives,
  stockPlaceDetail,
  stockPlaceName,
  stockStatusLine,
} from './stockStatus';
import type { CheckedAlternative } from './useCheckedAlternatives';

interface StockStatusPanelProps {
  loading: boolean;
  result: PrescribingAvailability | null;
  /** The similar medicines are still being checked for the patient. */
  checking: boolean;
  /**
   * Includes those with warnings; the panel decides which of them can be chosen.
   */
  alternatives: readonly CheckedAlternative[];
  /** Takes a similar medicine instead. */
  onSwap: (other: SimilarMedicine) => void;
}

/** What the pharmacy has of the medicine, and where else to look when that is not enough. */
export function StockStatusPanel(props: StockStatusPanelProps) {
  const { loading, result, checking, alternatives, onSwap } = props;
  // Loading comes first, so an older result is not shown as the present one. After that, a result
  // without a status line shows nothing at all.
  if (loading) return <p className="rx-stock">Checking stock…</p>;
  const line = stockStatusLine(result);
  if (!line) return null;
  const { elsewhere = [], status } = result ?? {};
  // With status `unknown` nothing is known to be missing, so neither alternatives nor other
  // facilities are shown.
  const isMissing = needsAlternatives(result) && status !== 'unknown';
  // One allergy warning is enough to hold a medicine back; other warnings leave it on offer with
  // their text beside it.
  const heldBack = alternatives.filter(({ warnings }) => warnings.some(isAllergy));
  // While the check runs nothing can be picked, as a warning may still arrive. Of three
  // alternatives with one allergy match, two become buttons afterwards and one goes into the
  // held-back text.
  const offered = checking ? [] : alternatives.filter(each => !heldBack.includes(each));
  return (
    <div className="rx-stock" data-tone={line.tone}>
      <p role="status">{line.text}</p>
      {isMissing && alternatives.length > 0 && (
        <section aria-label="Similar medicines in stock">
          <small>Similar medicines in stock</small>
          {checking && <p>Checking allergies and interactions…</p>}
          {offered.map(each => (
            <UnstyledButton
              key={each.stockId ?? `${each.drugName} ${each.strength}`}
              onClick={() => onSwap(each)}
            >
              {[each.drugName, wordedDose(each.strength)].filter(Boolean).join(' ')}{' '}
              <small>
                {[alternativeReason(each.reason), `${asNumber(each.quantityOnHand) ?? 0} in stock`]
                  .filter(Boolean)
                  .join(' · ')}
              </small>
              {!each.isChecked && <em>⚠ {NOT_CHECKED}</em>}
              {each.warnings.length > 0 && <em>⚠ {each.warnings.map(({ message }) => message).join(' ')}</em>}
            </UnstyledButton>
          ))}
          {!checking && heldBack.length > 0 && <p>{heldBackText(heldBack)}</p>}
        </section>
      )}
      {isMissing && elsewhere.length > 0 && (
        <section aria-label="Available elsewhere">
          <small>Available elsewhere</small>
          {elsewhere.map(place => (
            <p key={place.facilityId ?? place.name}>
              {stockPlaceName(place)} {place.sameNetwork && <Tag color="info">Same network</Tag>}{' '}
              <small>{stockPlaceDetail(place)}</small>
            </p>
          ))}
        </section>
      )}
      {isMissing && alternatives.length === 0 && elsewhere.length === 0 && (
        <p>No similar medicine in stock here, and no other facility has it on record.</p>
      )}
    </div>
  );
}
