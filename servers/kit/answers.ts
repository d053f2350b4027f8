/** A refusal that reaches the client as a status with `message` and, where it acts on one, `code`. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string | string[],
    readonly details: Record<string, unknown> = {},
  ) {
    super(String(message));
    this.body = { success: false, statusCode: status, message, ...details };
  }
  readonly body: Record<string, unknown>;
}

/** Ends the request with a refusal. The message is shown to whoever made it, perhaps days after they did. */
export function refuse(status: number, message: string | string[], details?: Record<string, unknown>): never {
  throw new Refusal(status, message, details);
}

/** An answer that is sent as it stands; everything else a handler returns goes out as `{ success, data }`. */
export class Answer {
  constructor(
    readonly body: unknown,
    readonly status = 200,
    readonly headers: Record<string, string> = {},
  ) {}
}

export const answer = (body: unknown, status?: number): Answer => new Answer(body, status);

export interface Paging {
  total: number;
  page: number;
  limit: number;
}

/** A list with its paging, and whatever else stands beside it in the answer. */
export function listed(rows: readonly unknown[], paging?: Paging, more: object = {}): Answer {
  const { total, page, limit } = paging ?? { total: rows.length, page: 1, limit: Math.max(rows.length, 1) };
  const pages = Math.max(1, Math.ceil(total / limit));
  const meta = { total, page, limit, pages, totalPages: pages, hasNext: page < pages, hasPrevious: page > 1 };
  return new Answer({ success: true, data: rows, total, totalPages: pages, meta, pagination: meta, ...more });
}

/** A file for the client to save or show. */
export function fileAnswer(bytes: Uint8Array | string, type: string, name?: string): Answer {
  const headers: Record<string, string> = { 'content-type': type };
  if (name) headers['content-disposition'] = `attachment; filename="${name.replace(/["\\\r\n]/g, '_')}"`;
  return new Answer(typeof bytes === 'string' ? Buffer.from(bytes) : Buffer.from(bytes), 200, headers);
}
