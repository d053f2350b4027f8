import { lisClient } from '#core/lab/lisClient';
import { getFacilityScope, getLaboratoryScope, scopeRefusedResult } from '#core/session/requestScope';

export type LabQuery = Readonly<Record<string, unknown>>;

/** Whose records a list holds: the laboratory's, where the person belongs to one. */
export const labOrFacility = (): LabQuery => getLaboratoryScope() ?? getFacilityScope() ?? {};

/** Reads what only one laboratory may be asked for; without one the server is not asked at all. */
export async function readOfLaboratory(
  address: string,
  query: LabQuery & { laboratoryId?: string } = {},
  whenNone: unknown = [],
  options?: Parameters<typeof lisClient.get>[2],
): Promise<unknown> {
  const scope = getLaboratoryScope(query);
  if (!scope) return scopeRefusedResult(address, whenNone);
  return lisClient.get(address, { ...scope, ...query }, options);
}
