import { useCallback, useState } from 'react';
import { TreatmentGuidelinesTab } from '#areas/pharmacy/shared/guidelines/TreatmentGuidelinesTab';
import { levelAuthorityService } from '#core/access/policyServices';
import { isAdminUser } from '#core/access/roleGroups';
import { asText } from '#core/kit/answers';
import { LoadFailed } from '#ui/data/Loaded';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { mayLeave } from '#ui/dialogs/unsaved';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import { isPlatformAdmin } from '#ui/shell/adminNavRules';
import type { ScreenProps } from '#ui/shell/screen';
import { CodeSetsView } from '../codeSets/CodeSetsView';
import { CountryDefaultsSection } from '../codeSets/CountryDefaultsSection';
import { Dhis2Section } from '../codeSets/Dhis2Section';
import { useAdminScope } from '../codeSets/editingRights';
import { FacilityCodeSetSettings } from '../codeSets/FacilityCodeSetSettings';
import { ReferenceLists } from './ReferenceLists';

const VIEWS = [
  { value: 'lists', label: 'Reference lists' },
  { value: 'guidelines', label: 'Treatment guidelines' },
  { value: 'sets', label: 'Code sets' },
  { value: 'facility', label: 'This facility', administrators: true },
  { value: 'countries', label: 'Country defaults', platform: true },
  { value: 'dhis2', label: 'DHIS2', platform: true },
];

/** The words of the hospital: what clinicians pick from, what is prescribed for it, and by which codes it counts. */
export function ClinicalLibraryPage(props: ScreenProps) {
  const [chosen, setChosen] = useKept('clinical library', 'lists');
  const [isRefused, setRefused] = useState(false);
  const refuse = useCallback(() => setRefused(true), []);
  const isPlatform = isPlatformAdmin(props.user);
  const scope = useAdminScope(props.user);
  const countries = useLoaded({
    when: isPlatform,
    load: async () =>
      (await levelAuthorityService.listCountries()).map(({ code, name, alpha2, label }) => ({
        code: asText(code ?? alpha2),
        name: asText(name ?? label),
      })),
  });
  const mayChange = isPlatform || isAdminUser(props.user);
  const views = VIEWS.filter(
    ({ platform, administrators }) =>
      (!platform || isPlatform) && (!administrators || (mayChange && !isRefused)),
  );
  const { value: view, label } = views.find(({ value }) => value === chosen) ?? views[0]!;
  return (
    <AdminDashboardShell
      {...props}
      activePage="clinical-library"
      breadcrumbItems={['Clinical Library', label]}
    >
      <PageHeader title="Clinical Library">
        <ViewTabs
          label="Section"
          value={view}
          onChange={async next => {
            if (await mayLeave()) setChosen(next);
          }}
          options={views.map(({ value, label }) => ({ value, label }))}
        />
      </PageHeader>
      {Boolean(scope.error) && !scope.data && (
        <LoadFailed
          what="Which countries you govern could not be loaded, so that you can only read."
          error={scope.error}
          onRetry={scope.reload}
        />
      )}
      {view === 'lists' && <ReferenceLists mayChange={mayChange} />}
      {view === 'guidelines' && <TreatmentGuidelinesTab />}
      {view === 'sets' && <CodeSetsView scope={scope.data} countries={countries.data ?? []} />}
      {view === 'facility' && <FacilityCodeSetSettings onRefused={refuse} />}
      {view === 'countries' && <CountryDefaultsSection countries={countries} scope={scope.data} />}
      {view === 'dhis2' && <Dhis2Section scope={scope.data} />}
    </AdminDashboardShell>
  );
}
