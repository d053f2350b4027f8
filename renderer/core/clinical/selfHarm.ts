import { asText } from '#core/kit/answers';

interface Asked {
  code?: unknown;
  label?: unknown;
  type: string;
  options?: readonly { value: string; label: string }[];
}

const anyOf = (...words: string[]) => new RegExp(words.join('|'), 'i');

const SELF_HARM = anyOf(
  String.raw`self[ _-]?(?:harm|injur|poison|inflict)|\bdsh\b|suicid|better off dead|not[ _]worth[ _]living`,
  '(?:harm|hurt|kill)(?:ing)?[ _](?:him|her|them|one|your|my)sel',
  '(?:risk|danger|harm)[ _]to[ _](?:the[ _])?(?:one)?self',
  '(?:end|tak)(?:ing)?[ _](?:his|her|their|your|my)[ _](?:own[ _])?life',
  String.raw`wish\w*[ _](?:to[ _](?:be[ _]dead|die)|\w+[ _](?:was|were)[ _]dead)`,
);

const OF_NOW = String.raw`\W+(?:\w+\W+)?(?:day|week|month)`;

/** A family's history, what was long ago, or whether somebody has asked and what was done about it, says nothing of now. */
const OF_SOMETHING_ELSE = anyOf(
  String.raw`famil|relative|previous|\bprior\b|lifetime|\bever\b|history(?! of (?:the )?present)`,
  String.raw`\bpast[ _](?!(?:\w+[ _])?(?:day|week|month))|(?<!thoughts of )death|died|deceased`,
  String.raw`assessed|screened|\basked|\bdone\b(?! any)|complet|discuss|educat|counsel|advice|advised|informed`,
  String.raw`precaution|prevent|protect|observation|\bwatch\b|means of`,
);
/** "No suicidal thoughts", "Safe from self-harm?": a yes alarms nobody. */
const IS_GOOD_NEWS = anyOf(
  String.raw`^\W*(?:no|not|den(?:y|ies|ied)|absence|free|without)\b|\b(?:denied|resolved)\W*$`,
  'safe from|not (?:to )?(?:harm|hurt)',
);

const NONE = [
  'no(?!.*(?:but|only))|none|not|nil|never|deny|denies|denied|absent|negative|normal|low|minimal|unlikely|0',
  'unknown|unable|cannot|can.t|could not|don.t|does not|prefer not|declined|refused|deferred|resolved|n/a',
  `previously|(?:in the )?past(?!${OF_NOW})`,
].join('|');
/** "None", "Not asked", "0 – low", "In the past": it alarms nobody. */
const IS_NONE = new RegExp(String.raw`^\W*(?:\d+\W+)?(?:${NONE})\b|\bnone\b|declined to`, 'i');
const SPEAKS_OF_PLAN = /(?<!\b(?:no|without)(?: an?| any)? )\b(?:plan|intent|attempt)/i;

const CHOSEN = ['radio', 'select', 'checkbox', 'multiselect'];
const TYPED = ['text', 'textarea'];
/** What is typed there tells what will be done, or more of what another question has found. */
const ASKS_FOR_MORE = /plan|manag|action|comment|note|detail|describ|why|method|reason|refer/i;
const SAYS_YES =
  /\b(?:yes|present|positive|passive|active|fleeting|want|wish|think|thought|feel|plan|hang|overdos|kill|harm|cut|suicid)|^\s*\+/i;
/** "Does not want to live": the one denial that alarms. */
const NOT_TO_LIVE =
  /(?:\bnot?|n['’]t)(?: (?:longer|any|reason|point|wish\w*|want\w*|worth|in))* (?:to )?(?:be alive|live|living)\b/i;
const SAYS_NO =
  /\b(?:no|not|none|nil|never|den(?:y|ies|ied)|without|absent|past|previous(?:ly)?)\b|n['’]t\b/i;
const WITHOUT_PLAN = /\b(?:no|not|without)(?: an?| any)?(?: \w+)? (?:plan|intent|means)\w*/gi;

const nameOf = ({ code, label }: Asked) => `${String(code)} ${String(label)}`;

/** Whether a question of a form, or one of its choices, tells of thoughts of suicide or of harming oneself. */
export function asksForSelfHarm(field: Asked, part = ''): boolean {
  const name = nameOf(field);
  if (OF_SOMETHING_ELSE.test(name) || IS_GOOD_NEWS.test(asText(field.label))) return false;
  if (/(?:past|previous|family|medical).*history/i.test(part)) return false;
  if (field.type === 'boolean') return SELF_HARM.test(name);
  if (TYPED.includes(field.type)) return SELF_HARM.test(name) && !ASKS_FOR_MORE.test(name);
  return (
    CHOSEN.includes(field.type) &&
    (SELF_HARM.test(name) || (field.options ?? []).some(({ label }) => SELF_HARM.test(label)))
  );
}

/** What the answer says of them, in the words that somebody has chosen or typed. */
function wordsIn(answer: unknown, field: Asked): string[] {
  if (TYPED.includes(field.type)) {
    const typed = asText(answer);
    const isYes = SAYS_YES.test(typed) && !SAYS_NO.test(typed.replace(WITHOUT_PLAN, ''));
    return isYes || NOT_TO_LIVE.test(typed) ? [typed] : [];
  }
  const chosen = [answer].flat();
  const isAsked = SELF_HARM.test(nameOf(field));
  const options = field.type === 'boolean' ? [{ value: true, label: 'Yes' }] : (field.options ?? []);
  return options
    .filter(({ value }) => chosen.includes(value))
    .map(({ label }) => label)
    .filter(label => !IS_NONE.test(label) && (isAsked || SELF_HARM.test(label)))
    .filter(label => isAsked || !OF_SOMETHING_ELSE.test(label));
}

/** What the answer tells of them; nothing where there are none or nobody has asked. */
export function selfHarmIn(answer: unknown, field: Asked): 'thoughts' | 'plan' | undefined {
  const told = wordsIn(answer, field);
  if (told.length === 0) return undefined;
  return [nameOf(field), ...told].some(words => SPEAKS_OF_PLAN.test(words)) ? 'plan' : 'thoughts';
}
