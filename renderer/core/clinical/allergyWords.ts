/** What an allergy does to somebody. */
const REACTION =
  /\b(reactions?|asthma|nausea|rash|hives|swell|swollen|o?edema|angio\W?o?edema|urticaria|blister|stevens|itch|vomit|diarrh|wheez|sneez|breath|cough|dizz|faint|headache|anaphyla|collaps|seizure|convuls|necrolysis|palpitation)\w*/gi;
/** The same in words that others begin with, and what is said around it: where, how badly, since when. */
const BESIDE_REACTION =
  /\b(fevers?|fits?|sjs|dress|pains?|cramps?|ulcers?|red|redness|flushing|runny|watery|bleeding|low blood pressure|stopped|severe|mild|moderate|bad|unknown|skin|face|facial|lips?|tongue|mouth|throat|nose|eyes?|body|stomach|arms?|legs?|hands?|difficulty|shortness|tightness|shock|johnson|syndrome|allergic|and|with|of|in|on|the|all|over|whole|a|an|as|child|since|childhood)\b/gi;
/** What is left of "milk and other products". */
const NAMES_NOTHING = /^\W*(other )?products?\W*$/i;

/** Whether a part of what was written as an allergy names what somebody is allergic to: of "penicillin, rash" the second does not. */
export const namesSomething = (part: string): boolean =>
  !NAMES_NOTHING.test(part) && /\p{L}/u.test(part.replace(REACTION, '').replace(BESIDE_REACTION, ''));
