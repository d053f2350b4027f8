import { asText } from '#core/kit/answers';

/** The Glasgow coma score of somebody who is awake, and the one below which it is a coma. */
export const COMA_SCORE = { awake: 15, coma: 9 };

/** What nobody may wait with, as every screen names it. */
export const UNCONSCIOUS: Readonly<Record<string, string>> = {
  pain: 'Answers to pain only',
  unresponsive: 'Unresponsive',
  unconscious: 'Unconscious',
};

/** A checklist before an operation or a transfer asks how somebody is now. */
const OF_BEFORE =
  /lowest|worst|scene|(?<!un)usual|previous|when found|(?:before|prior to)(?![ _](?:the[ _])?(?:leaving|going|discharge|transfer|transport|referral|surgery|operation|theatre|an?esth|procedure|transfusion|medic|dose))/i;

/** Whether a question, or the part of a form in which it stands, asks how somebody was before. */
export const isOfBefore = (name: string): boolean => OF_BEFORE.test(name);

interface Named {
  code?: unknown;
  label?: unknown;
}
const nameOf = ({ code, label }: Named) => `${String(code)} ${String(label)}`;

/** Other scores from Glasgow judge a bleeding, a pancreas or an outcome, where 1 may be the best. */
const NAMES_COMA_SCORE = /glasgow[ _]coma|(?<![a-z])gcs(?![a-z])/i;
/** Its parts are small numbers. */
const PART_OF_SCORE = /eye|verbal|speech|motor|movement|gcs[ _-][evm](?![a-z0-9]| ?[+/])/i;
const ALL_PARTS = /eye.*(verbal|speech).*mo(tor|vement)/i;

/** Whether a question or a score of a form tells how awake somebody is. */
export const isComaScore = (asked: Named): boolean => {
  const name = nameOf(asked);
  const isPart = PART_OF_SCORE.test(name) && !ALL_PARTS.test(name);
  return NAMES_COMA_SCORE.test(name) && !isPart && !isOfBefore(name);
};

/** As it was counted or typed: "7", "GCS 7/15", "E1V1M1 = 3"; nothing of its parts alone, or of what is no such score. */
export const comaScoreIn = (answer: unknown): number | undefined =>
  toldLast(asText(answer), (part, isLast) => {
    const whole = part.replace(/\b(?:[evm] ?\d\W*)+/g, '');
    const score = Number(/^(?:gcs|score|total|\W)*(\d{1,2})(?![\d.]|\s*[-–+,]\s*\d)/.exec(whole)?.[1]);
    return score < COMA_SCORE.awake || (isLast && score === COMA_SCORE.awake) ? score : undefined;
  });

type Level = 'alert' | 'voice' | 'pain' | 'unresponsive' | 'unconscious';

/** "P – Pain", "2 Pain" */
const CODE_BEFORE = /^(?:\d+|[acvpu])\W+(?=\w)/;
const OVER_BY_NOW = /\b(?:earlier|before|brief|briefly|minutes?|now (?:alert|awake))\b/;
/** Not after "no" or "not" in the same part of the sentence. */
const saying = (words: string) =>
  new RegExp(
    `(?<!(?:\\b(?:no|non|not|never|without|was|unable|unresponsive)\\b|n[’']t\\b)[^,;]*)(?:${words})`,
  );

/** What came before in a free text: "Unconscious at first, now awake", "15 → 7". */
const CHANGE = /\b(?:now|currently|at present|then|became)\b|→|->/;
const IS_BETTER = saying(
  '\\b(?:awake|alert|well|fine|better|ok(?:ay)?|normal|recovered|(?:talk|speak|walk|eat|drink)(?:s|ing)?|sitting)\\b',
);
const AT_FIRST = /\b(?:at first|initially)\b/;

/** What is told last counts, unless it tells of something else: "Unresponsive, now on a ventilator". */
function toldLast<Told>(
  text: string,
  read: (part: string, isLast: boolean) => Told | undefined,
): Told | undefined {
  const parts = text.toLowerCase().split(CHANGE);
  const [last = '', ...before] = parts.filter(part => /\w/.test(part)).reverse();
  const told = read(last.trim(), true);
  if (told !== undefined || IS_BETTER.test(last)) return told;
  for (const part of before) {
    if (IS_BETTER.test(part) || AT_FIRST.test(part)) return undefined;
    const earlier = read(part.trim(), false);
    if (earlier !== undefined) return earlier;
  }
  return undefined;
}

const SLEEPY = saying(
  '^[cv]$|confus|disorient|drows|sleepy|letharg|obtund|semi[ -]?conscious|(?:barely|hardly|scarcely) (?:awake|alert|conscious)',
);
const AWAKE =
  /^(?:a$|(?:fully |wide )?(?:alert|awake|conscious|normal|orient(?:at)?ed)\b(?! (?:to|by|on|when|only|level|state|status)\b))/;

const LEVELS: readonly [Level, RegExp][] = [
  ['voice', saying('voice|verbal|speech|sound|\\bcall|command')],
  ['pain', saying('^p$|pain|noxious|stupor')],
  ['unresponsive', saying('^u$|unresponsive|una?rous|\\bcoma(?! s)')],
  [
    'unresponsive',
    /^(?:(?:does|is) )?(?:no|not|non|doesn[’']t)\b(?!.*\b(?:fully|always)\b).*(?:respon|react)/,
  ],
  // "Asleep, not woken" was left to sleep.
  [
    'unresponsive',
    /\b(?:not|no longer) (?:rous|waking)|\b(?:can ?not|(?:can|could|does|did|wo)n?[’']?t|(?:could|does|did) not|unable to) (?:be )?(?:rouse|wake|woken)/,
  ],
  ['unconscious', saying('(?<!semi-?)unconscious|(?:not|no longer) conscious')],
  ['voice', SLEEPY],
];

/** What the words of a choice say of how awake somebody is; nothing of "Not assessed" or "Sedated". */
function levelIn(words: string): Level | undefined {
  const text = words.trim().toLowerCase().replace(CODE_BEFORE, '');
  if (OVER_BY_NOW.test(text)) return undefined;
  if (AWAKE.test(text) && !SLEEPY.test(text)) return 'alert';
  return LEVELS.find(([, says]) => says.test(text))?.[0];
}

/** Whoever writes freely tells more: "Alert, complains of pain". */
const SAYS_AWAKE = saying(
  '(?<!(?:previously|earlier|last seen) )\\b(?:alert|awake|conscious|orient(?:at)?ed)\\b(?! (?:to (?:voice|pain|speech)|by|on|when|only|level|state|status)\\b)',
);
/** "Level of consciousness: P" */
const NAMES_QUESTION = /^.*(?:avpu|conscious(?:ness)?(?: level| state| status)?)\s*[:=]\s*/;
const SAYS_DEEP = saying('(unresponsive|una?rous|unconscious|(?:not|no longer) conscious|\\bcoma(?! s))');
const ANSWERS_TO_PAIN = /^p(?:ain)?\W*$|respon|react|answer|withdr|locali[sz]|stimul|noxious|stupor|\brous/;

function levelInPart(part: string): Level | undefined {
  const present = part.replace(NAMES_QUESTION, '');
  // What is told last counts: "Found unconscious, alert and oriented", "alert at 8:00, unresponsive at 9:00".
  const [last = '', deep] = present.split(SAYS_DEEP).reverse();
  if (SAYS_AWAKE.test(last) && !SLEEPY.test(present)) return 'alert';
  const level = levelIn(OVER_BY_NOW.test(present) ? '' : (deep ?? present));
  if (level !== 'pain' || ANSWERS_TO_PAIN.test(present)) return level;
  return SLEEPY.test(present) ? 'voice' : undefined;
}

const NAMES_CONSCIOUSNESS = /(?<![a-z])ac?vpu(?![a-z])|conscious|responsive/i;
const OF_AN_ATTACK =
  /los[st]\b.*conscious|during[ _](?:the[ _])?(?:fall|seizure|fit|convulsion|attack|episode|event|faint)/i;

/** A free text is asked for beside it that tells of something else. */
const NAMES_LEVEL = /(?<![a-z])ac?vpu(?![a-z])|(?<!un)conscious/i;
const OF_SOMETHING_ELSE = /reason|cause|why|how long|duration|since|sedat|plan|action/i;

const TYPED = ['text', 'textarea'];
const SEVERAL = ['checkbox', 'multiselect'];

interface Asked extends Named {
  type: string;
  options?: readonly { value: string; label: string }[];
}

/** Whether a hospital's own question tells how awake somebody is: "Pain" alone may be a reason to come. */
export function asksForConsciousness(field: Asked): boolean {
  const name = nameOf(field);
  if (isOfBefore(name) || OF_AN_ATTACK.test(name)) return false;
  if (TYPED.includes(field.type)) return NAMES_LEVEL.test(name) && !OF_SOMETHING_ELSE.test(name);
  const isOfSeveral = SEVERAL.includes(field.type);
  if (!isOfSeveral && !['radio', 'select'].includes(field.type)) return false;
  const levels = new Set(field.options?.map(({ label }) => levelIn(label)));
  const isWhole = levels.has('voice') && levels.has('pain') && levels.has('unresponsive');
  const isGrave = levels.has('pain') || levels.has('unresponsive') || levels.has('unconscious');
  // Of several findings pain may be one.
  return levels.has('alert') && isGrave && ((isWhole && !isOfSeveral) || NAMES_CONSCIOUSNESS.test(name));
}

const GRAVEST: readonly Level[] = ['unresponsive', 'unconscious', 'pain', 'voice', 'alert'];

export function consciousnessIn(
  answer: unknown,
  { type, options = [] }: Pick<Asked, 'type' | 'options'>,
): Level | undefined {
  if (TYPED.includes(type))
    return toldLast(asText(answer), (part, isLast) => {
      const level = levelInPart(part);
      return isLast || level !== 'alert' ? level : undefined;
    });
  const chosen = [answer].flat();
  const levels = options.flatMap(({ value, label }) => (chosen.includes(value) ? levelIn(label) : []));
  return GRAVEST.find(level => levels.includes(level));
}
