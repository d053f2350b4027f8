/*
 * Loads the person's profile, reduces it to the facilities they can switch to, and splits that
 * list into the current one and the rest. The buttons of the rest share one action: it refuses
 * while the browser is offline, otherwise awaits selectFacility, and onSwitched follows a success.
 * Which facility is current comes from the session store and not from the profile, so the two can
 * disagree, and the card has a text for that case. Failures of loading and of switching share one
 * alert below the card.
 */
import { Button, Text } from '@mantine/core';
import type { ReactNode } from 'react';
import { getFacilityId, selectFacility } from '#core/session/sessionStore';
import { Tag } from '#ui/badges/Tag';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { userSettingsService } from '../services/userSettingsService';
import { type SwitchableFacility, switchableFacilities } from './facilityChoices';
import './user-settings.css';

interface FacilitySwitchPanelProps {
  /** Every screen has to start afresh in the new facility; by default the window is loaded anew. */
  onSwitched?: () => void;
}

const load = async () => switchableFacilities(await userSettingsService.getProfile());

/** The settings tab in which people move to another hospital or clinic where they work. */
export function FacilitySwitchPanel({
  onSwitched = () => window.location.reload(),
}: FacilitySwitchPanelProps) {
  const loaded = useLoaded({ load });
  const currentId = getFacilityId();
  const facilities = loaded.data ?? [];
  // Undefined while the list is still loading, as facilities is then empty, and also when the
  // session's facility is not among those loaded.
  const current = facilities.find(({ id }) => id === currentId);
  // Compares objects, not ids, which works because current was taken from this same array. Without
  // a current facility, everything loaded is offered here.
  const others = facilities.filter(facility => facility !== current);

  const change = useAction(
    async ({ id }: SwitchableFacility) => {
      // Thrown before selectFacility, so an attempt made offline leaves the session where it was.
      if (!navigator.onLine) throw new Error('You are offline. Switching facility needs a connection.');
      await selectFacility(id);
    },
    { failed: 'Failed to switch facility', onDone: onSwitched },
  );
  // A failed switch is told before a failed load. The latter is inferred: loading has ended and
  // there is still no data.
  const error =
    change.error ||
    (!loaded.loading && !loaded.data
      ? 'Could not load your facilities. Check your connection and try again.'
      : '');

  return (
    <div className="us-cards">
      <PageCard title="Facility">
        <Text className="us-about" size="sm" c="dimmed">
          The hospital or clinic you are working in. Menus, patients and records follow this facility.
        </Text>
        {loaded.loading && (
          <Text role="status" size="sm" mt="sm">
            Loading facilities…
          </Text>
        )}
        {current && <FacilityRow facility={current} isCurrent />}
        {loaded.data && !current && !error && (
          <Text size="sm" my="sm">
            Your current facility is not in your facility list.
          </Text>
        )}
        {others.length > 0 && (
          <Text component="h4" size="sm" fw={600} mt="md">
            Switch to
          </Text>
        )}
        {others.map(facility => (
          <FacilityRow key={facility.id} facility={facility}>
            <Button
              variant="default"
              disabled={change.busy}
              aria-label={`Switch to ${facility.name}`}
              onClick={() => change.run(facility)}
            >
              {change.running?.[0] === facility ? 'Switching…' : 'Switch'}
            </Button>
          </FacilityRow>
        ))}
        {loaded.data && !error && facilities.length <= 1 && (
          <Text size="sm" c="dimmed" mt="sm">
            You belong to one facility. Ask an administrator if you also work at another hospital or clinic.
          </Text>
        )}
      </PageCard>
      {error && (
        <Text role="alert" size="sm" c="red.7">
          {error}{' '}
          {!loaded.data && (
            <Button variant="subtle" size="compact-sm" loading={loaded.refreshing} onClick={loaded.reload}>
              Try again
            </Button>
          )}
        </Text>
      )}
    </div>
  );
}

interface FacilityRowProps {
  facility: SwitchableFacility;
  isCurrent?: boolean;
  children?: ReactNode;
}

/**
 * The children come after the two module tags, which puts the switch button at the end of its row.
 */
function FacilityRow({ facility, isCurrent, children }: FacilityRowProps) {
  // Name and state form one string, so a tag reads as a single text such as "Birth on".
  const module = (name: string, on: boolean) => (
    <Tag color={on ? 'good' : 'warning'}>{`${name} ${on ? 'on' : 'off'}`}</Tag>
  );
  return (
    <div className="us-row">
      <div>
        <strong>{facility.name}</strong> {isCurrent && <Tag color="info">Current</Tag>}
        <small>{facility.type}</small>
      </div>
      <span className="us-modules">
        {module('Birth', facility.births)}
        {module('Death', facility.deaths)}
        {children}
      </span>
    </div>
  );
}
