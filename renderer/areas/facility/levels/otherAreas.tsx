/*
 * Passes the console's props on to panels of the forms and referrals areas, giving each one just
 * what it takes.
 */
import {
  FormLibraryPanel,
  FormLimitsPanel,
  FormRequestsQueue,
  RequiredStandardBlocksPanel,
} from '#areas/forms/shared/authorityScreens';
import { ReferralKpisPanel } from '#areas/referrals/shared/authorityScreens';
import { PageCard } from '#ui/page/PageCard';
import type { ConsoleViewProps } from './LevelAuthorityConsole';

/** The views that other areas have for the health authorities. */

export const ReferralKpis = ({ countries, setError }: ConsoleViewProps) => (
  <ReferralKpisPanel countries={countries} setError={setError} />
);

/**
 * Installing is left to a global scope; others get the same panel with mayInstall false.
 */
export const FormLibrary = ({ scope, setError, setNotice }: ConsoleViewProps) => (
  <FormLibraryPanel mayInstall={scope.global} setError={setError} setNotice={setNotice} />
);

/**
 * The scope goes in whole here, beside the countries, not reduced to one flag.
 */
export const FormBlocks = ({ scope, countries, setError, setNotice }: ConsoleViewProps) => (
  <RequiredStandardBlocksPanel
    scope={scope}
    countries={countries}
    setError={setError}
    setNotice={setNotice}
  />
);

export const FormLimits = ({ setError, setNotice }: ConsoleViewProps) => (
  <FormLimitsPanel setError={setError} setNotice={setNotice} />
);

/**
 * It takes no console props, so nothing from this queue reaches the console's banners through
 * them.
 */
export const FormRequests = () => (
  <PageCard title="Form requests" flush>
    <FormRequestsQueue platform />
  </PageCard>
);
