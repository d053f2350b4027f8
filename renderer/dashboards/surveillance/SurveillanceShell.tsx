/*
 * Draws the surveillance dashboard's frame and, inside it, the section currently chosen. The
 * sections come from a table merged at module load out of the `sections.ts` of the areas.
 * `useSections` holds the current place and visit counts, and the sidebar, the bell, the search
 * and the password banner all change section through its `open`. The country from `useGeoScope`
 * decides which notifications are fetched and keys the content, so a change of country mounts
 * every section anew. A detail is drawn beside the section behind it, which is hidden but stays
 * mounted and so keeps its state.
 */
import { Alert, Button, CloseButton, Group, Select, Text } from '@mantine/core';
import { IconClipboardPlus, IconLock } from '@tabler/icons-react';
import { useCallback, useMemo, useState } from 'react';
import { surveillanceApiClient } from '#areas/surveillance/services/surveillanceApiClient';
import type { SectionId, Sections } from '#areas/surveillance/shared/sections';
import { formatSurveillanceDate } from '#areas/surveillance/shared/surveillanceDates';
import { useGeoScope } from '#areas/surveillance/shared/useGeoScope';
import { Tag } from '#ui/badges/Tag';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageErrorBoundary } from '#ui/shell/PageErrorBoundary';
import { RoleDashboardShell } from '#ui/shell/RoleDashboardShell';
import type { SignedInPerson } from '#ui/shell/RoleViews';
import { Awaited, screen } from '#ui/shell/screen';
import { useAppEvent } from '#ui/shell/useAppEvent';
import { GlobalSearch } from './GlobalSearch';
import { entriesFor, SURVEILLANCE_SECTIONS } from './surveillanceNav';
import { useSections } from './useSections';

/**
 * Vite resolves this pattern at build time, and `eager` puts the modules into this bundle. The
 * table is therefore complete before the first render, and a new area joins by having a
 * `sections.ts` that exports `sections`.
 */
const found = import.meta.glob<{ sections: Sections }>('../../areas/surveillance/*/sections.ts', {
  eager: true,
});
/**
 * Where two areas define the same section id, the later one replaces the earlier. Built once
 * outside the component, the table keeps its identity, on which the callbacks in `useSections`
 * depend.
 */
const table: Sections = Object.assign({}, ...Object.values(found).map(area => area.sections));

interface CaptureProps {
  isOpen: boolean;
  onClose: () => void;
}
/**
 * Not eager, so the capture form's code is fetched only when it is needed. A pattern without a
 * match gives an empty object, where a plain import would fail the build.
 */
const captures = import.meta.glob<{ GpCapturePage: React.ComponentType<CaptureProps> }>(
  '../../areas/surveillance/capture/GpCapturePage.tsx',
);
/**
 * Undefined when the pattern matched nothing. `GpCapturePage` is then undefined too, and neither
 * the button nor the form is drawn.
 */
const [loadCapture] = Object.values(captures);
const GpCapturePage = loadCapture && screen(async () => (await loadCapture()).GpCapturePage);

/**
 * Defined outside the component so that the frame gets the same function on every render.
 */
const markSurveillanceNotificationsRead = (ids: string[]) => surveillanceApiClient.markNotificationsRead(ids);

/** Where the person works, and the choice of a country for those who see several. */
function ScopeControls({ moveAway }: { moveAway: (move: () => void) => void }) {
  const { isNationalScope, isFacilityScope, countries, countryCode, countryName, setCountryCode } =
    useGeoScope();
  return (
    <>
      {!isNationalScope && (
        <Tag color={isFacilityScope ? 'orange' : 'blue'}>
          <IconLock size={13} aria-hidden /> {isFacilityScope ? 'Facility' : 'District'} Scope
        </Tag>
      )}
      {isNationalScope && countries.length > 1 ? (
        <Select
          aria-label="Country"
          w={172}
          allowDeselect={false}
          data={countries.map(({ code, name }) => ({ value: code, label: name }))}
          value={countryCode}
          onChange={code => code && code !== countryCode && moveAway(() => setCountryCode(code))}
        />
      ) : (
        countryName && <Text size="sm">{countryName}</Text>
      )}
    </>
  );
}

/**
 * Stays hidden until the event brings a due date. Changing the password and closing the banner
 * both dismiss that date only: after dismissing 2027-01-01, the same date stays hidden, while
 * 2027-01-02 shows the banner again.
 */
function RotationBanner({ onChange }: { onChange: () => void }) {
  const [dueAt, setDueAt] = useState('');
  const [dismissed, setDismissed] = useState('');
  // Every read raises it again: what was dismissed comes back only for another day.
  useAppEvent('velto:password-rotation-required', detail => setDueAt(detail.dueAt ?? ''));
  if (!dueAt || dismissed === dueAt) return null;
  return (
    <Alert color="yellow" mb="md" role="status">
      <Group justify="space-between" wrap="nowrap">
        <Text size="sm">
          Your password expires on <b>{formatSurveillanceDate(dueAt)}</b>. Change it now to avoid losing
          access.
        </Text>
        <Group gap="xs" wrap="nowrap">
          <Button
            size="xs"
            onClick={() => {
              setDismissed(dueAt);
              onChange();
            }}
          >
            Change Password
          </Button>
          <CloseButton aria-label="Dismiss" onClick={() => setDismissed(dueAt)} />
        </Group>
      </Group>
    </Alert>
  );
}

const Welcome = () => (
  <EmptyState
    type="dashboard"
    title="Welcome"
    description="Select a tab from the sidebar to begin monitoring."
  />
);

/** The surveillance dashboard once somebody is signed in: one frame, and the section that they have chosen. */
export function SurveillanceShell({
  initialPage = 'overview',
  ...person
}: SignedInPerson & { initialPage?: SectionId }) {
  const { countryCode, isFacilityScope } = useGeoScope();
  // `place` is what is shown now, and `visits` counts how often a section had to start afresh.
  // `moveAway` wraps the change of country, so unsaved work is asked about first.
  const { place, visits, open, back, moveAway } = useSections(table, initialPage);
  const [isCapturing, setIsCapturing] = useState(false);
  // The bell loads anew for each new function, as for each country.
  const fetchSurveillanceNotifications = useCallback(
    () => surveillanceApiClient.getNotifications({ countryCode }),
    [countryCode],
  );
  // Hidden entries are still in this list, which is why `isEntry` below checks `hidden` as well.
  const entries = useMemo(() => entriesFor(isFacilityScope), [isFacilityScope]);
  useAppEvent('velto:open-syndromic-mapping', options => open('syndromic-classification', { ...options }));
  const { section, behind } = place;
  // False for a detail such as `map-analytics`. The sidebar then marks the section behind it: a
  // map opened from `facilities` leaves `facilities` marked. With nothing behind, the section's
  // own id is passed.
  const isEntry = entries.some(({ id, hidden }) => id === section && !hidden);
  // Searched in the full list, not in `entries`, so a section left out for facility scope still
  // gets its title.
  const title = SURVEILLANCE_SECTIONS.find(({ id }) => id === section)?.label;

  // A section without a row in the table, or one whose `draw` returns null, falls back to the
  // welcome text.
  const draw = ({ section: id, options }: { section: SectionId; options: typeof place.options }) =>
    table[id]?.draw({ ...person, options, open, back }) ?? <Welcome />;
  // Used as a React key: when the count rises, `patients 0` becomes `patients 1`, and the section
  // is mounted again without its former state.
  const visitOf = (id: SectionId) => `${id} ${visits[id] ?? 0}`;
  // Part of the detail's key and of the error boundary's `view`, so that two records of the same
  // section count as different views. Empty for sections that name no record.
  const record = table[section]?.record?.(place.options) ?? '';
  return (
    <RoleDashboardShell
      user={person.user}
      server="surveillance"
      roleLabel="Surveillance"
      containerClassName="surveillance-container"
      navItems={entries}
      selectedNav={section}
      activeNavId={isEntry ? section : (behind?.section ?? section)}
      customBreadcrumb={title}
      onNavClick={id => open(id as SectionId)}
      onLogout={person.onLogout}
      notificationFetchFn={fetchSurveillanceNotifications}
      notificationMarkReadFn={markSurveillanceNotificationsRead}
      onNotificationIconClick={() => open('alerts')}
      headerActions={
        <>
          <ScopeControls moveAway={moveAway} />
          {GpCapturePage && (
            <Button
              variant="default"
              leftSection={<IconClipboardPlus size={16} />}
              onClick={() => setIsCapturing(true)}
            >
              New GP Capture
            </Button>
          )}
          <GlobalSearch onOpen={open} />
        </>
      }
    >
      <RotationBanner onChange={() => open('settings', { tab: 'account' })} />
      {/* Of another country nothing may stay on a screen. */}
      <PageErrorBoundary
        key={countryCode}
        view={`${section} ${record}`}
        isHome={section === 'overview'}
        onHome={() => open('overview')}
      >
        <Awaited fallback={null}>
          {/* The same place in both cases, so that it stays mounted while a detail stands over it. */}
          <div key={visitOf((behind ?? place).section)} hidden={behind !== undefined}>
            {draw(behind ?? place)}
          </div>
          {behind && <div key={`${visitOf(section)} ${record}`}>{draw(place)}</div>}
        </Awaited>
      </PageErrorBoundary>
      {GpCapturePage && isCapturing && (
        <Awaited fallback={null}>
          <GpCapturePage isOpen={isCapturing} onClose={() => setIsCapturing(false)} />
        </Awaited>
      )}
    </RoleDashboardShell>
  );
}
