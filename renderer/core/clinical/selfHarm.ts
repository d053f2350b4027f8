interface Asked {
  code?: unknown;
  label?: unknown;
  type: string;
  options?: readonly { value: string; label: string }[];
}

const SELF_HARM =
  /self[ _-]?(?:harm|injur|poison)|suicid|(?:harm|hurt|kill)(?:ing)?[ _](?:him|her|them|one|your|my)sel|risk[ _]to[ _](?:the[ _])?self|(?:end|tak)(?:ing)?[ _](?:his|her|their|your|my)[ _](?:own[ _])?life|better off dead/i;

/** A family's history, what was long ago, or whether somebody has asked and what was done about it, says nothing of now. */
const OF_SOMETHING_ELSE =
  /famil|relative|previous|\bprior\b|lifetime|\bever\b|history(?! of (?:the )?present)|\bpast[ _](?!(?:\w+[ _])?(?:day|week|month))|death|died|deceased|assessed|screened|\basked|\bdone|complet|discuss|educat|counsel|advice|advised|informed|precaution|prevent|observation/i;

/** "None", "Not asked", "Low": it alarms nobody. */
const IS_NONE =
  /^\W*(?:no|none|not|nil|never|den(?:y|ies|ied)|absent|negative|low|minimal|unlikely|unknown|unable|declined|refused|n\/a|0)\b/i;
const SPEAKS_OF_PLAN = /(?<!\b(?:no|without)(?: an?| any)? )\b(?:plan|intent|attempt)/i;

const CHOSEN = ['radio', 'select', 'checkbox', 'multiselect'];

const nameOf = ({ code, label }: Asked) => `${String(code)} ${String(label)}`;

/** Whether a question of a form, or one of its choices, tells of thoughts of suicide or of harming oneself. */
export function asksForSelfHarm(field: Asked, part = ''): boolean {
  const name = nameOf(field);
  if (OF_SOMETHING_ELSE.test(name) || /(?:past|previous|family|medical).*history/i.test(part)) return false;
  if (field.type === 'boolean') return SELF_HARM.test(name);
  return (
    CHOSEN.includes(field.type) &&
    (SELF_HARM.test(name) || (field.options ?? []).some(({ label }) => SELF_HARM.test(label)))
  );
}

/** What the answer tells of them; nothing where there are none or nobody has asked. */
export function selfHarmIn(answer: unknown, field: Asked): 'thoughts' | 'plan' | undefined {
  const name = nameOf(field);
  const isAsked = SELF_HARM.test(name);
  const chosen = [answer].flat();
  const options = field.type === 'boolean' ? [{ value: true, label: 'Yes' }] : (field.options ?? []);
  const told = options
    .filter(({ value }) => chosen.includes(value))
    .map(({ label }) => label)
    .filter(label => !IS_NONE.test(label) && (isAsked || SELF_HARM.test(label)))
    .filter(label => isAsked || !OF_SOMETHING_ELSE.test(label));
  if (told.length === 0) return undefined;
  return [name, ...told].some(words => SPEAKS_OF_PLAN.test(words)) ? 'plan' : 'thoughts';
}
