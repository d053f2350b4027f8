/*
 * Leads a supervisor through the steps before departments can send requests. Which steps there are
 * and which are done comes from the workshop's boot data; the table here adds the words and where
 * each step leads. Marking a step done and going live both write to the server first and then
 * reload that boot data, which is what brings the page up to date.
 */
import { Alert } from '@mantine/core';
import { useState } from 'react';
import { GoLiveSteps } from '#ui/settings/GoLiveSteps';
import type { ScreenProps } from '#ui/shell/screen';
import { maintenanceService } from '../services/maintenanceService';
import { useWorkshop } from '../shared/workshop';

interface SetupStep {
  title: string;
  text: string;
  action: string;
  optional?: boolean;
  /** A tab of the settings, or a page; staff are added by an administrator. */
  tab?: string;
  page?: 'assets' | 'parts';
}

/**
 * The keys have to match those of the steps in the boot data, since each step is looked up by its
 * key. An entry has a `tab` or a `page`, or neither, as with staff.
 */
export const MAINTENANCE_SETUP_STEPS: Readonly<Record<string, SetupStep>> = {
  priorities: {
    title: 'Priorities and targets',
    text: 'How soon somebody looks at a request, and how soon it is done.',
    action: 'Set targets',
    tab: 'maintenance',
  },
  approvals: {
    title: 'Purchase approval',
    text: 'How much you approve alone, and who decides above that.',
    action: 'Set approval',
    tab: 'maintenance',
  },
  places: {
    title: 'Places and trades',
    text: 'What you look after besides wards and departments, and the kinds of work.',
    action: 'Set places',
    tab: 'places',
  },
  staff: {
    title: 'Technicians',
    text: 'Technicians sign in to see their own jobs.',
    action: 'How to add staff',
    optional: true,
  },
  assets: {
    title: 'Assets',
    text: 'Equipment and fixed items, from a list or one by one.',
    action: 'Open assets',
    optional: true,
    page: 'assets',
  },
  parts: {
    title: 'Parts store',
    text: 'The parts you keep on hand, with today’s counts.',
    action: 'Open the store',
    optional: true,
    page: 'parts',
  },
};

/**
 * This step is taken out of the list because it has its own button and question at the end.
 */
const LIVE = 'live';
/**
 * Steps that can be accepted with the values already there, without opening them. Order plays no
 * part, as the list is only searched.
 */
const AS_THEY_ARE = ['priorities', 'places', 'approvals'];

/** A few steps before departments send requests. */
export function GoLiveSetupPage({ onNavigate }: ScreenProps) {
  const { steps, reloadBoot } = useWorkshop();
  const [isStaffShown, setStaffShown] = useState(false);
  return (
    <GoLiveSteps
      title="Set up maintenance"
      detail="A few steps before departments start sending requests. You can come back to any of them in Settings."
      until="Departments cannot send requests until you choose Go live."
      steps={steps
        .filter(({ key }) => key !== LIVE)
        .map(({ key, done }) => {
          // `tab` and `page` are split off because they serve the click below and are not words to
          // show. A key without an entry still appears, with the key itself as its title.
          const { tab, page, ...words } = MAINTENANCE_SETUP_STEPS[key] ?? { title: key };
          return {
            key,
            done,
            ...words,
            // A settings tab comes before a page. With neither, the page stays where it is and
            // unfolds the note about adding staff.
            onOpen: () => {
              if (tab) onNavigate('settings', { tab });
              else if (page) onNavigate(page);
              else setStaffShown(true);
            },
            ...(AS_THEY_ARE.includes(key) && {
              onAsIs: async () => {
                // The step's key is also the mark that the settings update takes, so approving
                // "places" as it is sends `markDone: ['places']`.
                await maintenanceService.updateSettings({ markDone: [key] });
                await reloadBoot();
              },
            }),
          };
        })}
      live={{
        title: 'Go live',
        text: 'Every department can then report what is broken.',
        question: {
          title: 'Take requests from now on?',
          message:
            'Everybody at this facility can then send requests, and emergencies alert you at once. This can’t be undone here.',
          confirmLabel: 'Go live',
        },
        // The reload waits for the write; the other way round it would bring back the state from
        // before going live.
        go: async () => {
          await maintenanceService.goLive();
          await reloadBoot();
        },
      }}
    >
      {isStaffShown && (
        <Alert color="info" mt="md">
          An Admin adds Maintenance staff in Staff Management, Add staff, with the role Maintenance Supervisor
          or Maintenance Technician. Technicians sign in to see their own jobs. Without technician accounts,
          you record the work for them.
        </Alert>
      )}
    </GoLiveSteps>
  );
}
