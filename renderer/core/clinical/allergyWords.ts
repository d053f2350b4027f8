/** What an allergy does to somebody, and the words around it. */
const REACTION =
  /\b(reactions?|asthma|nausea|rash|hives|swell|swollen|o?edema|angio\W?o?edema|urticaria|blister|stevens|itch|vomit|diarrh|wheez|breath|cough|dizz|faint|fever|headache|anaphyla|collaps)\w*/i;
const BESIDE_REACTION =
  /\b(severe|mild|moderate|bad|unknown|skin|face|facial|lips?|tongue|mouth|throat|eyes?|body|arms?|legs?|hands?|difficulty|shortness|tightness|shock|johnson|syndrome|allergic|of|in|on|the|all|over|whole|a|an|as|child|since|childhood)\b/gi;
const isReaction = (part: string): boolean =>
  REACTION.test(part) &&
  !/\p{L}/u.test(part.replace(new RegExp(REACTION, 'gi'), '').replace(BESIDE_REACTION, ''));
/** What is left of "egg, severe" and "milk and other products". */
const NAMES_NOTHING = /^\W*(severe|mild|unknown|(other )?products?)\W*$/i;

/** Whether a part of what was written as an allergy names what somebody is allergic to: of "penicillin, rash" the second does not. */
export const namesSomething = (part: string): boolean => !NAMES_NOTHING.test(part) && !isReaction(part);
