import { levelAuthorityService } from '#core/access/policyServices';
import { useLoaded } from '#ui/data/useLoaded';
import { isPlatformAdmin, type RoleHolder } from '#ui/shell/adminNavRules';
import type { CodeSetRecord } from '../services/codeSetsService';
import { type AdminScope, adminScopeOf } from '../services/platformAdmins';

/** Which countries somebody governs; nobody but platform administrators governs any. */
export const useAdminScope = (user: RoleHolder) =>
  useLoaded<AdminScope>({
    when: isPlatformAdmin(user),
    load: async () => adminScopeOf(await levelAuthorityService.getScope()),
  });

export const governsCountry = (scope: AdminScope | undefined, country: string): boolean =>
  scope !== undefined && (scope.global || scope.countries.includes(country));

/** Lists of a country are changed by those who govern it, all others by those who govern all. */
export const mayEditSet = (
  scope: AdminScope | undefined,
  set: Pick<CodeSetRecord, 'scope' | 'countryCode'>,
): boolean => (set.scope === 'national' ? governsCountry(scope, set.countryCode) : scope?.global === true);
