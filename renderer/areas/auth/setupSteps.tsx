import type { ComponentType } from 'react';
import type { FeatureState } from '#core/access/features';
import type { Fields } from '#core/kit/answers';
import type { StoredSessionUser, TwoStepChallenge } from '#core/session/sessionStore';
import { screen } from '#ui/shell/screen';

/** The steps of the sign-in page; anything else that it shows is an administrators' view. */
export const ADMIN_AUTH_STEPS = [
  'login',
  '2fa',
  'orgSelect',
  'facilityInfo',
  'systemConfig',
  'setupSuccess',
  'labFacility',
  'labAdmin',
  'labEquipment',
  'labSetupComplete',
] as const;

export type AdminAuthStep = (typeof ADMIN_AUTH_STEPS)[number];

/** A facility that a set-up has registered, until its administrator signs in for the first time. */
export interface PendingSetupFacility {
  id: string;
  orgType: string;
  name: string;
  /** Under which names its administrator may sign in. Nobody else takes the facility up. */
  administrators: string[];
  /** It was registered before, so that only the server knows whose it is. */
  existed?: boolean;
}

export interface ProvisionedDepartment {
  name: string;
  state: FeatureState;
}

/** What the last step of a facility's set-up has to work with, and what it may do with this page. */
export interface FacilitySetupPage {
  orgType: string;
  /** The values of the step before. */
  facilityInfo: Fields;
  /** The facility is registered: its values are forgotten, and its administrator's sign-in takes it up. */
  registered: (
    facility: PendingSetupFacility | undefined,
    departments: ProvisionedDepartment[],
    administrator: string,
  ) => void;
  /** The server asks the new administrator for a code. */
  askForCode: (challenge: TwoStepChallenge) => void;
  /** Back to the form, which names the account to sign in with. */
  askToSignIn: () => void;
  /** Signed in: the success card comes next. */
  signedIn: (user: StoredSessionUser) => void;
}

interface StepProps {
  orgSelect: {
    initialOrgType?: string;
    onContinue: (typeId: string) => void;
    onBack: () => void;
  };
  facilityInfo: {
    facilityLabel: string;
    initialData: Fields;
    onNext: (values: Fields) => void;
    onBack: (typed: Fields) => void;
    onLoginRedirect: () => void;
  };
  systemConfig: {
    roleType: string;
    initialData: Fields;
    loading: boolean;
    error: string;
    onComplete: (values: Fields) => void;
    onBack: (typed: Fields) => void;
  };
  setupSuccess: {
    departments: ProvisionedDepartment[];
    orgType: string;
    onGoToDashboard: () => void;
    onGoToDepartments: () => void;
  };
  /** All four steps of a laboratory, from "labFacility" to "labSetupComplete". */
  laboratory: {
    step: AdminAuthStep;
    goTo: (step: AdminAuthStep) => void;
    /** Back to the form, which names the laboratory's account. */
    onSignInNeeded: (identifier: string) => void;
  };
}

/** The screens of the set-up, each loaded when it is first needed. */
export const setupSteps: { [Step in keyof StepProps]: ComponentType<StepProps[Step]> } = {
  orgSelect: screen(() => import('./setup/OrganizationTypeCarousel').then(m => m.OrganizationTypeCarousel)),
  facilityInfo: screen(() => import('./setup/FacilityInfoStep').then(m => m.FacilityInfoStep)),
  systemConfig: screen(() => import('./setup/AdminAccountStep').then(m => m.AdminAccountStep)),
  setupSuccess: screen(() => import('./setup/SetupSuccessCard').then(m => m.SetupSuccessCard)),
  laboratory: screen(() => import('./laboratory/LaboratorySetup').then(m => m.LaboratorySetup)),
};

/** Registers the facility with its administrator and signs them in; what it throws stands on the last step. */
export const completeFacilitySetup = async (values: Fields, page: FacilitySetupPage): Promise<void> =>
  (await import('./setup/completeFacilitySetup')).completeFacilitySetup(values, page);
