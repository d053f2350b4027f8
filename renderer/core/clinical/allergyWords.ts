/** Stands among the allergies of whoever has one that nobody has named. */
export const UNNAMED_ALLERGY = 'Allergy not named: ask';
/** The same of one whose name stands in a form that the reader may not read: only the server compares medicines with it. */
export const HIDDEN_ALLERGY = 'Allergy in a restricted form: ask';
export const isNameless = (substance: string): boolean =>
  substance === UNNAMED_ALLERGY || substance === HIDDEN_ALLERGY;

/** What an allergy does to somebody. */
const REACTION =
  /\b(reactions?|asthma|nausea|rash|hives|swell|swollen|o?edema|angio\W?o?edema|urticaria|dermatit|eczema|erythema|rhinit|conjunctivit|blister|peeling|stevens|itch|prurit|vomit|diarrh|constipat|bloat|wheez|sneez|breath|bronchospas|cough|dizz|faint|drows|unconscious|hallucinat|confus|headache|anaphyla|collaps|seizure|convuls|necrolysis|palpitation|tachycard|hypotens|jaundice|tinnitus|numb|tingl|sweat|bruis|hospitali[sz]ed)\w*/gi;
/** The same in words that others begin with, and what is said around it: where, how badly, since when, and who says so. */
const BESIDE_REACTION = new RegExp(
  `\\b(${[
    'fevers?|fits?|sjs|dress|pains?|cramps?|ulcers?|spots?|bumps?|lumps?|welts?|red|redness|flushing|runny|watery|burning|bleeding',
    'contact|upset|sleepy|weakness|shaking|tight|tightness|shock|attacks?|ringing|passed out|low blood pressure|fast|racing|heart|heartbeat|stopped',
    'johnson|syndrome|man|icu|hospital|died|dead|nearly|almost|sensation|feeling|allergic|intolerance|side effects?',
    'severe|serious|mild|moderate|bad|unknown|not|known|sure|unsure|remember|what|happened',
    'skin|face|facial|lips?|tongue|mouth|throat|nose|eyes?|ears?|chest|body|stomach|tummy|arms?|legs?|hands?',
    'difficulty|shortness|and|with|of|in|on|the|all|over|whole|a|an|as|when|was|she|he|had|has|got|years?|ago|old|mother|says?',
    'child|since|childhood',
  ].join('|')})\\b`,
  'gi',
);
/** What is left of "milk and other products". */
const NAMES_NOTHING = /^\W*(other )?products?\W*$/i;

/** Whether a part of what was written as an allergy names what somebody is allergic to: of "penicillin, rash" the second does not. */
export const namesSomething = (part: string): boolean =>
  !NAMES_NOTHING.test(part) && /\p{L}/u.test(part.replace(REACTION, '').replace(BESIDE_REACTION, ''));

/**
 * The name and what it does, of "penicillin: rash" and "penicillin (rash)". Where something else is named behind it, all of it is the
 * name: "Drug: penicillin", "penicillin: rash, sulfa".
 */
export function apartFromReaction(written: string): [name: string, reaction: string] {
  const [name = '', told = ''] = written.split(/\s*[:(]\s*(.*)/s);
  return namesSomething(name) && !namesSomething(told) ? [name, told.replace(/\)$/, '')] : [written, ''];
}
