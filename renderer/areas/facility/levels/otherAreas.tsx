import { formScreens } from '#areas/forms/screens';
import { referralScreens } from '#areas/referrals/screens';
import { PageCard } from '#ui/page/PageCard';
import type { ConsoleViewProps } from './LevelAuthorityConsole';

/** The views that other areas have for the health authorities. */

export const ReferralKpis = ({ countries, setError }: ConsoleViewProps) => (
  <referralScreens.platformKpis countries={countries} setError={setError} />
);

export const FormLibrary = ({ setError, setNotice }: ConsoleViewProps) => (
  <formScreens.nationalLibrary setError={setError} setNotice={setNotice} />
);

export const FormBlocks = ({ scope, countries, setError, setNotice }: ConsoleViewProps) => (
  <formScreens.requiredBlocks scope={scope} countries={countries} setError={setError} setNotice={setNotice} />
);

export const FormLimits = ({ setError, setNotice }: ConsoleViewProps) => (
  <formScreens.formLimits setError={setError} setNotice={setNotice} />
);

export const FormRequests = () => (
  <PageCard title="Form requests" flush>
    <formScreens.requestsQueue platform />
  </PageCard>
);
