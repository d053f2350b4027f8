/*
 * Frames the whole console: navigation, banners, and one view at a time picked from TABS. Scope,
 * schemes, countries and designation types are loaded here once and handed to whichever view is
 * open, so views need not fetch them again when somebody switches. All views write to the same
 * pair of banners, which is emptied on each switch. Views are rendered before the shared data has
 * arrived and have to cope with empty values until then.
 */
import { Button, UnstyledButton } from '@mantine/core';
import { type ComponentType, useState } from 'react';
import type { DesignationType, LevelScheme } from '#core/access/policyRecords';
import { levelAuthorityService } from '#core/access/policyServices';
import { asText } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { ShownBanners, useBannerLoad, useBanners } from '#ui/data/banners';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { mayLeave } from '#ui/dialogs/unsaved';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import { Awaited, type ScreenProps, screen } from '#ui/shell/screen';
import { type AdminScope, adminScopeOf } from '../services/platformAdmins';
import { type CountryRecord, describeAdminScope } from '../vocabulary';
import { type ConsoleBanners, NO_SCOPE } from './levelRules';
import './console.css';

/** What the views of the console share. */
export interface ConsoleViewProps extends ConsoleBanners {
  user: ScreenProps['user'];
  /**
   * NO_SCOPE until the real scope has loaded, and it stays so if that load fails. A view therefore
   * cannot tell "governs nothing" from "not known yet".
   */
  scope: AdminScope;
  /**
   * Empty while loading or after a failed first load, as are the schemes.
   */
  countries: readonly CountryRecord[];
  schemes: readonly LevelScheme[];
  /**
   * Handed over as the whole load state and not just its data, so the view that needs the types
   * can show their waiting and failure itself.
   */
  designationTypes: LoadedState<DesignationType[]>;
  /** The schemes have changed. */
  onSchemes: () => void;
}

/**
 * Every entry of TABS has to accept these same props, because the console renders the active one
 * without knowing which it is.
 */
type ConsoleView = ComponentType<ConsoleViewProps>;

/** The code sets bring their view by this file's being there. */
const codeSets = import.meta.glob<{ LevelAuthorityTab: ConsoleView }>('../codeSets/LevelAuthorityTab.tsx');
/**
 * The glob yields an object from path to loader, which is empty when no file matches. Taking the
 * first value then gives undefined, and the tab below shows its placeholder and does not fail to
 * build.
 */
const [loadCodeSets] = Object.values(codeSets);
const CodeSetsTab: ConsoleView = loadCodeSets
  ? screen(() => loadCodeSets().then(module => module.LevelAuthorityTab))
  : () => <PageCard title="Code sets">Code sets are not available yet.</PageCard>;

/**
 * The order here is the order of the navigation. An id is what the active state holds and what
 * initialOptions.part may name, so renaming one also affects whoever opens the console on that
 * tab. The views are created once at module level: made during a render, each would be a new
 * component type, and React would throw away the open view's state every time.
 */
const TABS: readonly { id: string; label: string; View: ConsoleView }[] = [
  {
    id: 'facilities',
    label: 'Facilities',
    View: screen(() => import('./FacilitiesTab').then(module => module.FacilitiesTab)),
  },
  {
    id: 'requests',
    label: 'Requests',
    View: screen(() => import('./RequestsTab').then(module => module.RequestsTab)),
  },
  {
    id: 'policy',
    label: 'Policy',
    View: screen(() => import('./TierPolicyMatrix').then(module => module.TierPolicyMatrix)),
  },
  {
    id: 'schemes',
    label: 'Schemes',
    View: screen(() => import('./SchemesTab').then(module => module.SchemesTab)),
  },
  { id: 'codeSets', label: 'Code sets', View: CodeSetsTab },
  {
    id: 'scheduled',
    label: 'Scheduled',
    View: screen(() => import('./ScheduledChangesTab').then(module => module.ScheduledChangesTab)),
  },
  {
    id: 'import',
    label: 'Bulk import',
    View: screen(() => import('./BulkLevelImportTab').then(module => module.BulkLevelImportTab)),
  },
  {
    id: 'departments',
    label: 'Departments',
    View: screen(() => import('../departments/DepartmentsTab').then(module => module.DepartmentsTab)),
  },
  {
    id: 'external',
    label: 'Outside facilities',
    View: screen(() =>
      import('../external/OutsideFacilitiesTab').then(module => module.OutsideFacilitiesTab),
    ),
  },
  {
    id: 'referralKpis',
    label: 'Referral KPIs',
    View: screen(() => import('./otherAreas').then(module => module.ReferralKpis)),
  },
  {
    id: 'formLibrary',
    label: 'Form library',
    View: screen(() => import('./otherAreas').then(module => module.FormLibrary)),
  },
  {
    id: 'formBlocks',
    label: 'Form blocks',
    View: screen(() => import('./otherAreas').then(module => module.FormBlocks)),
  },
  {
    id: 'formLimits',
    label: 'Form limits',
    View: screen(() => import('./otherAreas').then(module => module.FormLimits)),
  },
  {
    id: 'formRequests',
    label: 'Form requests',
    View: screen(() => import('./otherAreas').then(module => module.FormRequests)),
  },
  {
    id: 'report',
    label: 'Enforcement report',
    View: screen(() => import('./EnforcementReportTab').then(module => module.EnforcementReportTab)),
  },
  {
    id: 'admins',
    label: 'Platform Admins',
    View: screen(() => import('./PlatformAdminsTab').then(module => module.PlatformAdminsTab)),
  },
];

/**
 * Adds to the usual screen props the tab on which the console opens.
 */
interface LevelAuthorityConsoleProps extends ScreenProps {
  /** Which of its lists a notice has to show. */
  initialOptions?: { part?: string } | null;
}

/** Where the health authorities decide what each facility is for. */
export function LevelAuthorityConsole(props: LevelAuthorityConsoleProps) {
  const { user, onNavigate, onLogout, initialOptions } = props;
  const banners = useBanners();
  const { setError, setNotice } = banners;
  // initialOptions counts on the first render alone; a later change of it does not move an open
  // console to another tab. Without a part the facilities come first.
  const [active, setActive] = useState(initialOptions?.part ?? 'facilities');
  // The raw answer goes through adminScopeOf, so the views work with an AdminScope and not with
  // what the service sent.
  const scope = useBannerLoad(setError, {
    load: async () => adminScopeOf(await levelAuthorityService.getScope()),
  });
  const schemes = useBannerLoad(setError, { load: levelAuthorityService.listSchemes });
  // Each country is cut down to code and name, both passed through asText before any view sees
  // them.
  const countries = useBannerLoad(setError, {
    load: async () =>
      (await levelAuthorityService.listCountries()).map(({ code, name }) => ({
        code: asText(code),
        name: asText(name),
      })),
  });
  // Only one view needs them, and tells there what is missing.
  const types = useLoaded({ load: levelAuthorityService.designationTypes });
  // The lookup is asserted to succeed, which holds for ids set by the navigation. A part passed in
  // initialOptions has to be one of the ids in TABS as well.
  const { label, View } = TABS.find(({ id }) => id === active)!;
  // Counts loads that failed and have nothing to show. One that is still running has no error yet,
  // and one that keeps older data after a failed refresh does not hold up the views. If the scope
  // arrived and the schemes failed, "Try again" fetches just the schemes.
  const missing = [scope, schemes, countries].filter(({ data, error }) => !data && error);

  return (
    <AdminDashboardShell
      user={user}
      activePage="levelAuthority"
      breadcrumbItems={['Level Authority', label]}
      onNavigate={onNavigate}
      onLogout={onLogout}
    >
      <PageHeader
        title="Level Authority"
        detail="Assign and confirm facility service levels, decide level-change and feature requests, maintain the level policy, and manage Platform Admins."
      >
        {missing.length > 0 && (
          <Button variant="default" size="xs" onClick={() => missing.forEach(each => void each.reload())}>
            Try again
          </Button>
        )}
        {scope.data && <Tag color="blue">You govern: {describeAdminScope(scope.data)}</Tag>}
      </PageHeader>
      <div className="la-console">
        <nav className="la-tabs" aria-label="Level Authority">
          {TABS.map(tab => (
            <UnstyledButton
              key={tab.id}
              aria-current={tab.id === active || undefined}
              onClick={async () => {
                // The open tab is tested first, so clicking it again raises no question about
                // unsaved entries. For another tab a refusal ends the click with nothing changed.
                if (tab.id === active || !(await mayLeave())) return;
                // The view is keyed by this id, so a switch always mounts the next view with fresh
                // state.
                setActive(tab.id);
                // Messages belong to the view that raised them and would mislead above the next
                // one. The "Try again" button depends on the loads and not on the banners, so it
                // survives this.
                banners.clear();
              }}
            >
              {tab.label}
            </UnstyledButton>
          ))}
          {scope.data && !scope.data.global && (
            <p className="la-note">
              Facilities of other countries, and changes that affect every country (the tier policy), are not
              available to you.
            </p>
          )}
        </nav>
        <div className="la-view">
          <ShownBanners of={banners} />
          <Awaited fallback={<SkeletonRows />}>
            <View
              key={active}
              user={user}
              scope={scope.data ?? NO_SCOPE}
              countries={countries.data ?? []}
              schemes={schemes.data ?? []}
              designationTypes={types}
              onSchemes={() => void schemes.reload()}
              setError={setError}
              setNotice={setNotice}
            />
          </Awaited>
        </div>
      </div>
    </AdminDashboardShell>
  );
}
