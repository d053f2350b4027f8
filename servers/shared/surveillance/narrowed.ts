import type { Call } from '#servers/kit/routes';

/** The same request about another area, or about other facilities: what its author may see stays what it is. */
export const narrowed = (call: Call, query: Record<string, string | undefined>): Call =>
  Object.create(call, { query: { value: { ...call.query, ...query } } }) as Call;
