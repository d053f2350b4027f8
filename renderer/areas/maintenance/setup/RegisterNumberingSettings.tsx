/*
 * Lets a supervisor set the prefix of each register and shows what its next number will look like.
 * The registers come from a fixed list, the prefixes from the settings, and the running numbers
 * from the boot data. A save is refused when two registers share a prefix; otherwise it writes the
 * prefixes and reloads the boot data.
 */
import { TextInput } from '@mantine/core';
import { useContext } from 'react';
import { PageCard } from '#ui/page/PageCard';
import { SettingsOutcome } from '#ui/settings/SettingsOutcome';
import type { OnBar } from '#ui/settings/useSettingsBar';
import { useSettingsForm } from '#ui/settings/useSettingsForm';
import { maintenanceService } from '../services/maintenanceService';
import { MaintenanceStart, useWorkshop } from '../shared/workshop';
import { MAINTENANCE_REGISTERS } from '../vocabulary';
import { numberWith, sharedPrefix } from './setupForm';
import '../maintenance.css';

/** How each register numbers its entries. */
export function RegisterNumberingSettings({ onBar }: { onBar: OnBar }) {
  const start = useContext(MaintenanceStart)!;
  const { numbers, reloadBoot } = useWorkshop();
  // Undefined until the settings are loaded. It is wrapped in an object below, so that the form
  // has the same shape as the body of the update.
  const prefixes = start.data?.settings.prefixes;
  const form = useSettingsForm({
    onBar,
    loaded: start,
    form: prefixes && { prefixes },
    save: async (edited: { prefixes: Record<string, string> }) => {
      // Needs the whole set, because a clash lies between two registers and cannot be seen from
      // one field. It runs before the request, so a clash leaves the stored prefixes untouched.
      const shared = sharedPrefix(edited.prefixes, MAINTENANCE_REGISTERS);
      if (shared) throw new Error(`Two registers can't both have the prefix ${shared}.`);
      // Sends the full set of prefixes, including those that were not edited.
      await maintenanceService.updateSettings(edited);
      await reloadBoot();
      return edited;
    },
    failed: 'The numbering could not be saved.',
  });
  const outcome = (
    <SettingsOutcome of={form} failed="The settings could not be loaded." saved="Changes saved." />
  );
  if (!form.edited) return outcome;
  // The prefixes as typed, not as saved, so the "Next number" column follows each keystroke. Input
  // is put in capitals and loses its spaces on the way in: "w o" is kept as "WO". Each change
  // copies the other registers' prefixes, since `form.change` gets the set as one field. A
  // register without a prefix shows its key as the placeholder, and `numberWith` gets that key as
  // well.
  const { prefixes: shown } = form.edited;
  return (
    <div className="mt-side">
      <PageCard title="Register numbering">
        <p className="mt-quiet">
          Every request, inspection, purchase and job gets the next number in its register as it is saved, the
          same way the paper registers work. Numbers restart each year; asset codes do not.
        </p>
        <table className="mt-targets">
          <thead>
            <tr>
              <th>Register</th>
              <th>Prefix</th>
              <th>Next number</th>
            </tr>
          </thead>
          <tbody>
            {MAINTENANCE_REGISTERS.map(({ key, label }) => (
              <tr key={key}>
                <td>{label}</td>
                <td>
                  <TextInput
                    aria-label={`${label} prefix`}
                    placeholder={key}
                    w={100}
                    maxLength={4}
                    disabled={form.locked}
                    value={shown[key] ?? ''}
                    onChange={event =>
                      form.change({
                        prefixes: {
                          ...shown,
                          [key]: event.currentTarget.value.toUpperCase().replace(/\s/g, ''),
                        },
                      })
                    }
                  />
                </td>
                <td>{numberWith(numbers[key], shown[key] ?? '', key)}</td>
              </tr>
            ))}
          </tbody>
        </table>
      </PageCard>
      {outcome}
    </div>
  );
}
