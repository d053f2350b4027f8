import { capital } from '#core/kit/words';
import type { Call } from '../kit/routes';
import type { Fields } from '../kit/table';
import type { Bed } from '../sample/beds';
import { presentEncounter, stayOfMother } from './patientNow';

/** Ways in which a germ travels, and whom a room protects: never what somebody has. */
const KINDS = /\b(contact|droplet|airborne|respiratory|enteric|protective|reverse)\b/g;
const MEANT = /\b(isolat\w*|precautions?|barrier nurs\w*)\b/;
/** "No isolation needed", "out of isolation", "isolation lifted on Friday", "feels isolated" */
const IS_OTHER =
  /\b(feel\w*|social\w*)\b.* isolat|\b(no|not|never|without|off|out of|end of)( \w+)? (isolat|precaution|barrier)|(isolat\w*|precautions?|barrier nurs\w*)( \w+){0,3} (not|lifted|ended|stopped|over|off|finished|discontinued|cancelled)\b/;

/** What a ward has written beside the bed, in words that tell nobody why: "Contact and droplet precautions". */
export function isolationIn(notes: unknown): string {
  const written = String(notes ?? '')
    .toLowerCase()
    .split(/[.;,\n]/)
    .filter(part => MEANT.test(part) && !IS_OTHER.test(part));
  if (written.length === 0) return '';
  const kinds = [...new Set(written.flatMap(part => part.match(KINDS) ?? []))];
  return kinds.length > 0 ? capital(`${kinds.join(' and ')} precautions`) : 'Isolation';
}

interface Place {
  bed: Fields | undefined;
  notes: unknown;
}

/** What everybody does who goes to a bed: that of a room of its own, or what was written beside any other. */
export const isolationOf = ({ bed, notes }: Place): string =>
  isolationIn(notes) ||
  ([bed?.bedType, bed?.roomType, bed?.status].some(word => /isolat/i.test(String(word)))
    ? 'Isolation room'
    : '');

/** Where somebody lies now, also while they are in imaging or in theatre; a newborn lies beside its mother. */
export function isolationNow(call: Call, patientId: string): string {
  const stay = presentEncounter(call, patientId) ?? stayOfMother(call, patientId);
  return stay
    ? isolationOf({ bed: call.table<Bed>('ehr:beds').get(stay.bedId), notes: stay.patientNotes })
    : '';
}
