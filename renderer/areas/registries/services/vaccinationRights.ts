import { useMemo } from 'react';
import { usePermissions } from '#core/access/accessHooks';
import { isFeatureEnabled, isFeatureVisible, useFacilityFeatures } from '#core/access/features';
import { holdsRole } from '#core/kit/roles';
import { getCurrentUser } from '#core/session/sessionStore';

export interface VaccinationRights {
  /** The facility gives vaccines. */
  usable: boolean;
  canGive: boolean;
  canRecordAtBirth: boolean;
  canVoid: boolean;
  canPrescribe: boolean;
}

const SUPER_ADMINS = ['super admin', 'superadmin'];

/** What the signed-in person may do with vaccines; for what is offered, the server refuses by itself. */
export function useVaccinationPermissions(): VaccinationRights {
  const features = useFacilityFeatures();
  const { has, isSuperAdmin } = usePermissions();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the features are read from their store
  return useMemo(() => {
    const user = getCurrentUser() ?? {};
    const holds = (...roles: string[]) => isSuperAdmin || holdsRole(user, [...SUPER_ADMINS, ...roles]);
    const usable = isFeatureEnabled('immunization');
    const canGive = usable && has('immunization', 'create');
    const isSenior = holds('doctor', 'head nurse');
    return {
      usable,
      canGive,
      canRecordAtBirth: usable && isSenior,
      canVoid: usable && isSenior && has('immunization', 'update'),
      canPrescribe: canGive && holds('doctor'),
    };
  }, [features, has, isSuperAdmin]);
}

/** Whether vaccinations are shown at all, also where nothing new may be entered. */
export function useImmunizationVisible(): boolean {
  useFacilityFeatures();
  return isFeatureVisible('immunization');
}
