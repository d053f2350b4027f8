import { useEffect, useState } from 'react';
import type { Fields } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import {
  type AdminAuthStep,
  completeFacilitySetup,
  type FacilitySetupPage,
  type PendingSetupFacility,
  type ProvisionedDepartment,
} from './setupSteps';
import { setupBanner } from './shared/setupBanner';

const RETURN_KEY = 'admin_return_to_org_select';

/** The organisation that a laboratory's set-up has come back from. */
function returningOrgType(): string | undefined {
  try {
    return localStorage.getItem(RETURN_KEY) || undefined;
  } catch {
    return undefined;
  }
}

/** Works once: the next start is an ordinary one. */
function forgetReturn(): void {
  try {
    localStorage.removeItem(RETURN_KEY);
  } catch {
    // Then the page opens here once more.
  }
}

type SessionSide = Pick<FacilitySetupPage, 'askForCode' | 'signedIn'>;

const BANNER_NAMES: Record<string, string> = {
  hospital: 'Hospital',
  clinic: 'Clinic',
  pharmacy: 'Pharmacy',
  laboratory: 'Lab',
};

/**
 * The set-up of a new organisation: its step on this page, and what was typed so far. A page for one kind of
 * organisation names it, and has no carousel.
 */
export function useFacilitySetup(session: SessionSide, only?: string) {
  const [returning] = useState(() => (only ? undefined : returningOrgType()));
  const [step, setStep] = useState<AdminAuthStep>(returning ? 'orgSelect' : 'login');
  const [orgType, setOrgType] = useState(only ?? returning ?? 'hospital');
  const [facilityInfo, setFacilityInfo] = useState<Fields>({});
  const [systemConfig, setSystemConfig] = useState<Fields>({});
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState('');
  const [departments, setDepartments] = useState<ProvisionedDepartment[]>([]);
  const [pendingSetupFacility, setPending] = useState<PendingSetupFacility>();
  const [administrator, setAdministrator] = useState<string>();

  useEffect(() => {
    if (returning) forgetReturn();
  }, [returning]);

  const forgetTyped = () => {
    setFacilityInfo({});
    setSystemConfig({});
    setError('');
  };

  const goTo = (next: AdminAuthStep) => {
    // Whoever comes next must not find the former person's entries, a password among them.
    if (next === 'login') {
      forgetTyped();
      setAdministrator(undefined);
    }
    setStep(next);
  };

  const keepFacilityInfo = (values: Fields) => {
    // The account step proposes the money of the new country.
    if (values.country !== facilityInfo.country) setSystemConfig(({ currency: _former, ...rest }) => rest);
    setFacilityInfo(values);
  };

  const choose = (typeId: string) => {
    if (typeId !== orgType) forgetTyped();
    setOrgType(typeId);
    setStep(typeId === 'laboratory' ? 'labFacility' : 'facilityInfo');
  };

  const askToSignIn = (identifier: string) => {
    setAdministrator(identifier);
    setStep('login');
  };

  const complete = async (values: Fields) => {
    if (busy) return;
    setSystemConfig(values);
    setBusy(true);
    setError('');
    try {
      await completeFacilitySetup(values, {
        orgType,
        facilityInfo,
        registered(facility, provisioned, identifier) {
          forgetTyped();
          setPending(facility);
          setDepartments(provisioned);
          setAdministrator(identifier);
        },
        askForCode(challenge) {
          setStep('login');
          session.askForCode(challenge);
        },
        askToSignIn: () => setStep('login'),
        signedIn(user) {
          setPending(undefined);
          setAdministrator(undefined);
          setStep('setupSuccess');
          session.signedIn(user);
        },
      });
    } catch (caught) {
      setError(apiErrorMessage(caught, 'Setup failed. Please try again.'));
    } finally {
      setBusy(false);
    }
  };

  return {
    step,
    goTo,
    orgType,
    facilityInfo,
    keepFacilityInfo,
    systemConfig,
    keepAccount: setSystemConfig,
    busy,
    error,
    departments,
    pendingSetupFacility,
    /** For the sign-in form: the account that was just created. */
    notice: setupBanner(BANNER_NAMES[orgType] ?? 'Hospital', administrator),
    start() {
      forgetTyped();
      setAdministrator(undefined);
      setStep(only ? 'facilityInfo' : 'orgSelect');
    },
    choose,
    complete,
    askToSignIn,
    /** Its administrator has signed in. */
    adopted() {
      setPending(undefined);
      setAdministrator(undefined);
    },
  };
}

export type FacilitySetup = ReturnType<typeof useFacilitySetup>;
