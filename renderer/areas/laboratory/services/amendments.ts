const HEAD = /\n\nAmendment of (.+?) by [^\n]*:\n/;

/** What was added to a signed text last, without who has added it; empty where it stands as it was signed. */
export const newestAmendment = (text: string): string => {
  const parts = text.split(HEAD);
  return parts.length > 1 ? parts.at(-1)!.trim() : '';
};

/**
 * What a signed text says by now, where it is read alone. The newest amendment comes first: what was signed before it may
 * be wrong.
 */
export function asAmended(text: string): string {
  const [signed = '', ...added] = text.split(HEAD);
  const amendments = added.flatMap((when, at) =>
    at % 2 === 0 ? [`Amended ${when}: ${added[at + 1]?.trim()}`] : [],
  );
  return amendments.length === 0
    ? text
    : [...amendments.toReversed(), `First signed: ${signed.trim()}`].join(' · ');
}
