/*
 * Drives the set-up of a new organisation as a chain of steps held in React state. The typed
 * fields are kept here between steps, and completeFacilitySetup reports its outcome through
 * callbacks that move the step on. What concerns the signed-in session is handed to the session
 * object of the caller. A stored return key can make the page open at the choice of organisation
 * instead of the login, and it is removed after the first render.
 */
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

/**
 * Holds the organisation type itself, not a mere true or false, so that the same type can be
 * preselected on return.
 */
const RETURN_KEY = 'admin_return_to_org_select';

/** The organisation that a laboratory's set-up has come back from. */
function returningOrgType(): string | undefined {
  // Only reads. Two state initialisers below call this, so removing the key here would leave the
  // second one without a value.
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

/** The set-up of a new organisation: its step on this page, and what was typed so far. */
export function useFacilitySetup(session: SessionSide) {
  const [step, setStep] = useState<AdminAuthStep>(() => (returningOrgType() ? 'orgSelect' : 'login'));
  const [orgType, setOrgType] = useState(() => returningOrgType() ?? 'hospital');
  const [facilityInfo, setFacilityInfo] = useState<Fields>({});
  const [systemConfig, setSystemConfig] = useState<Fields>({});
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState('');
  const [departments, setDepartments] = useState<ProvisionedDepartment[]>([]);
  const [pendingSetupFacility, setPending] = useState<PendingSetupFacility>();
  const [notice, setNotice] = useState('');

  // Runs after the first render, when both initialisers have read the key.
  useEffect(forgetReturn, []);

  const choose = (typeId: string) => {
    // The fields belong to one type of organisation. Going back and choosing the same type again
    // keeps them; changing from hospital to laboratory empties them.
    if (typeId !== orgType) setFacilityInfo({});
    setOrgType(typeId);
    setStep(typeId === 'laboratory' ? 'labFacility' : 'facilityInfo');
  };

  const complete = async (values: Fields) => {
    if (busy) return;
    // Kept before the request starts, so that a failed attempt still has the values to show.
    setSystemConfig(values);
    setBusy(true);
    setError('');
    try {
      await completeFacilitySetup(values, {
        orgType,
        facilityInfo,
        // The facility exists from here on, so the typed fields are dropped, while the facility
        // stays pending until its administrator has signed in.
        registered(facility, provisioned) {
          setFacilityInfo({});
          setSystemConfig({});
          setPending(facility);
          setDepartments(provisioned);
        },
        askForCode(challenge) {
          setStep('login');
          session.askForCode(challenge);
        },
        askToSignIn(identifier) {
          setNotice(`Setup complete! Sign in with "${identifier}" and the password you created.`);
          setStep('login');
        },
        signedIn(user) {
          setPending(undefined);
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
    goTo: setStep,
    orgType,
    facilityInfo,
    keepFacilityInfo: setFacilityInfo,
    systemConfig,
    busy,
    error,
    departments,
    pendingSetupFacility,
    notice,
    // Clears messages of an earlier attempt. Typed fields stay, and choose drops facilityInfo if
    // the type changes.
    start() {
      setNotice('');
      setError('');
      setStep('orgSelect');
    },
    choose,
    complete,
    /** Its administrator has signed in. */
    adopted() {
      setPending(undefined);
      setNotice('');
    },
  };
}

export type FacilitySetup = ReturnType<typeof useFacilitySetup>;
