import { asText, type Fields, firstOf, isRecord } from '#core/kit/answers';

export interface FormIssues {
  /** By the code of the question. */
  byField: Record<string, string>;
  /** What belongs to no question that the form asks. */
  others: string[];
}

/** What a server found wrong with the answers, where a refusal says so. */
export function issuesOf(error: unknown, codes: ReadonlySet<string>): FormIssues {
  const body = isRecord(error) && isRecord(error.data) ? error.data : {};
  const issues = Array.isArray(body.issues) ? (body.issues as unknown[]) : [];
  const byField = new Map<string, string>();
  const others: string[] = [];
  for (const issue of issues) {
    const { field, code, path, message, label }: Fields = isRecord(issue) ? issue : { message: issue };
    const text = asText(firstOf(message, label));
    const named = [field, path, code].map(asText).find(name => codes.has(name));
    if (named) byField.set(named, text || 'Please check this answer');
    else if (text) others.push(text);
  }
  return { byField: Object.fromEntries(byField), others };
}
