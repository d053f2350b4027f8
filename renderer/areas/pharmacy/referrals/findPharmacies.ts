import { asNumber, asText, firstOf } from '#core/kit/answers';
import { holdsTyped } from '#core/kit/searchText';
import { pharmacyService } from '../services/pharmacyService';
import type { CandidatePharmacy } from '../services/referralCalls';

/** A pharmacy that may take a prescription over. */
export interface OfferedPharmacy {
  id: string;
  name: string;
  place: string;
  phone: string;
  /** "stocked", "out_of_stock", "unconfirmed", or nothing where nobody asked. */
  stockStatus: string;
  quantityOnHand?: number;
  sameNetwork: boolean;
}

const offered = (pharmacy: CandidatePharmacy): OfferedPharmacy => {
  const { id, _id, facilityId, pharmacyId, city, district, region, address } = pharmacy;
  return {
    id: asText(firstOf(id, _id, facilityId, pharmacyId)),
    name: asText(firstOf(pharmacy.name, pharmacy.facilityName)) || 'Pharmacy',
    place: asText(firstOf(city, district, region, address)),
    phone: asText(pharmacy.phone),
    stockStatus: asText(pharmacy.stockStatus),
    quantityOnHand: asNumber(pharmacy.quantityOnHand),
    sameNetwork: pharmacy.sameNetwork === true,
  };
};

const BEST_FIRST = ['stocked', 'unconfirmed'];
const rank = ({ stockStatus }: OfferedPharmacy) =>
  (BEST_FIRST.indexOf(stockStatus) + BEST_FIRST.length + 1) % (BEST_FIRST.length + 1);

const WORST_FIRST = ['out_of_stock', 'unconfirmed', 'stocked'];

/** One answer for a whole prescription: a pharmacy that lacks one of its medicines is not "stocked". */
export function stockOfAll(found: readonly (readonly OfferedPharmacy[])[]): OfferedPharmacy[] {
  const known = found.find(list => list.length > 0) ?? [];
  if (found.length < 2) return [...known];
  return known.map(pharmacy => {
    const states = found.map(
      list => list.find(each => each.id === pharmacy.id)?.stockStatus || 'unconfirmed',
    );
    const stockStatus = WORST_FIRST.find(state => states.includes(state)) ?? '';
    return { ...pharmacy, stockStatus, quantityOnHand: undefined };
  });
}

/**
 * Who could fill it: first those whose books were asked for these medicines, else every pharmacy outside. Without a
 * connection the list of last time is searched.
 */
export async function findPharmacies(
  medicines: readonly string[],
  search: string,
  signal?: AbortSignal,
): Promise<OfferedPharmacy[]> {
  const typed = search.trim();
  const asked = medicines.map(medicine =>
    pharmacyService.getCandidatePharmacies(medicine, 50, signal).catch(() => []),
  );
  const candidates = stockOfAll((await Promise.all(asked)).map(list => list.map(offered)));
  const all = () => pharmacyService.getExternalPharmacies('', signal);
  const found =
    candidates.length > 0
      ? candidates
      : typed
        ? (await pharmacyService.getExternalPharmacies(typed, signal).catch(all)).map(offered)
        : (await all()).map(offered);
  return found
    .filter(each => holdsTyped(`${each.name} ${each.place} ${each.phone}`, typed))
    .sort((a, b) => rank(a) - rank(b));
}
