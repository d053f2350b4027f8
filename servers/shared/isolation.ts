import { capital } from '#core/kit/words';
import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import type { Bed } from '../sample/beds';
import type { Encounter } from '../sample/encounters';
import type { EmergencyTriage } from '../sample/triages';
import { encounterWhereServed, stayOfMother } from './patientNow';
import { toldAtArrival } from './triageSigns';

/** Ways in which a germ travels, and whom a room protects: never what somebody has. */
const KINDS = /\b(contact|droplet|airborne|respiratory|enteric|protective|reverse)\b/g;
/** What keeps the patient from harm, and nobody from a germ: "fall precautions". */
const FOR_SAFETY =
  /\b(falls?|seizures?|bleeding|aspiration|swallowing|suicide|standard|universal|hip|spinal|back|sternal|cardiac|latex|safety)( risk)? precautions?\b/;

/** "Until the fever is over" and "do not stop" say that it goes on. */
const IS_OTHER = [
  /\bfeel\w*( \w+){0,3} isolated|\bsocial\w* isolat/,
  /\bno (need|reason|indication)( (?!stop|end|lift|break|leave)\w+){0,2} (isolat|precaution|barrier)/,
  /\b(no longer|no|not|never|without|off|out of|end of)( (?!stop|end|lift|break|leave)\w+)? (isolat|precaution|barrier)/,
  /\b(isolat\w*|precautions?|barrier nurs\w*)( (?!(not|until|till|unless|if|when|once|after|while)\b)\w+){0,3} (lifted|ended|stopped|over|off|finished|discontinued|cancelled|(not|no longer)( \w+)? (needed|required|necessary))\b/,
];

/** "Do not take out of isolation" */
const GOES_ON = /\b(not|never|cannot|\w+n['’]t)( \w+){0,2} (out of|off|without)\b/;

function isMeant(part: string): boolean {
  if (!GOES_ON.test(part) && IS_OTHER.some(words => words.test(part))) return false;
  const isNamed = /\bprecautions?\b/.test(part) && (part.search(KINDS) >= 0 || !FOR_SAFETY.test(part));
  // A fracture can be isolated, too.
  const isApart =
    /\bisolat(e|ion|ing)\b|\bisolated\b(?! ((?!(for|because|due|with|since|until|till|from|after|while|pending)\b)\w+ ){0,2}(fracture|injur|systolic|hypertension|fever|lesion))/;
  return isNamed || isApart.test(part) || /\bbarrier nurs/.test(part);
}

/** What a ward has written beside the bed, in words that tell nobody why: "Contact and droplet precautions". */
export function isolationIn(notes: unknown): string {
  const written = String(notes ?? '')
    .toLowerCase()
    .replace(/: */g, ' ')
    .split(/[.;,\n]/)
    .filter(isMeant);
  if (written.length === 0) return '';
  const kinds = [...new Set(written.flatMap(part => part.match(KINDS) ?? []))];
  return kinds.length > 0 ? capital(`${kinds.join(' and ')} precautions`) : 'Isolation';
}

const MENTIONS = /\b(isolat|precaution|barrier nurs)/i;
export const speaksOfIsolation = (notes: unknown): boolean => MENTIONS.test(String(notes ?? ''));

/** In the emergency department nobody writes beside a bed: what the last triage says of it counts, else whoever was at the door. */
function notesOf(call: Call, stay: Encounter & Row): unknown {
  if (stay.type !== 'ED' || speaksOfIsolation(stay.patientNotes)) return stay.patientNotes;
  const triages = call
    .table<EmergencyTriage>('ehr:emergency-triages')
    .by('emergencyVisitId', stay._id)
    .toSorted((a, b) => b.recordedAt.localeCompare(a.recordedAt))
    .map(({ notes, triageAssessment }) => [triageAssessment?.presentingComplaint, notes].join('\n'));
  return [...triages, toldAtArrival(stay)].find(speaksOfIsolation);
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
  const stay = encounterWhereServed(call, patientId) ?? stayOfMother(call, patientId);
  return stay
    ? isolationOf({ bed: call.table<Bed>('ehr:beds').get(stay.bedId), notes: notesOf(call, stay) })
    : '';
}
