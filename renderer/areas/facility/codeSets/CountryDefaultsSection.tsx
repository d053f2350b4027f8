/*
 * Lets a platform administrator pick a country and see or change the code lists its facilities
 * begin with. The choice of country, the editing state and the last message live here, while
 * CountryDefaults loads and writes, and reports back through callbacks. Each country mounts its
 * own CountryDefaults, so the country cannot be switched while rows are being edited. Those who do
 * not govern the country can only read.
 */
import { useState } from 'react';
import { apiErrorMessage } from '#core/kit/errors';
import { getCurrentUser } from '#core/session/sessionUser';
import { LoadFailed } from '#ui/data/Loaded';
import type { LoadedState } from '#ui/data/useLoaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { PageCard } from '#ui/page/PageCard';
import { isPlatformAdmin } from '#ui/shell/adminNavRules';
import type { AdminScope } from '../services/platformAdmins';
import { CountrySelect } from '../shared/CountrySelect';
import { type CountryRecord, countryLabel } from '../vocabulary';
import { CountryDefaults, type DefaultsLook, emptyRow, sentRow } from './CountryDefaults';
import { governsCountry } from './editingRights';
import { type Status, StatusLine } from './StatusLine';
import './code-sets.css';

const LOOK: DefaultsLook = {
  keys: true,
  none: 'No code lists available for this country. Create a national code set first.',
  edit: ['Edit', 'Configure'],
  failed: {
    load: 'Could not load country defaults.',
    save: 'Could not save.',
    clear: 'Could not clear.',
  },
  savedAction: 'COUNTRY_CODE_SET_DEFAULTS_CHANGED',
  // One row for each available list, in that order. If A and B are available and only B is stored,
  // A gets an empty row with order 50 and B its stored one. The name is laid over last, so the one
  // from the available list wins.
  rows: ({ available, sets }) =>
    available.map(({ key, name }) => ({
      ...(sets.find(row => row.codeSetKey === key) ?? emptyRow(key, name, 50)),
      name,
    })),
  // Only enabled lists are sent, so a list is switched off by its absence. When the stored rows
  // are read back it gets an empty row, and its order is 50 again.
  send: rows => rows.filter(row => row.isEnabled).map(sentRow),
};

interface CountryDefaultsSectionProps {
  countries: LoadedState<CountryRecord[]>;
  scope: AdminScope | undefined;
}

/** What each country gives its facilities, for those who keep the platform. */
export function CountryDefaultsSection({ countries, scope }: CountryDefaultsSectionProps) {
  // An empty string means that no country is chosen, and CountryDefaults is then not mounted.
  const [country, setCountry] = useState('');
  // Disables the country select. Another country would change the key below and throw the edited
  // rows away.
  const [isEdited, setEdited] = useState(false);
  const [status, setStatus] = useState<Status>();
  const prompt = usePrompt();
  // Stands after the hooks, which React needs to run in the same order at each render.
  if (!isPlatformAdmin(getCurrentUser() ?? {})) return null;
  const list = countries.data ?? [];
  const label = countryLabel(list, country);
  // Being a platform administrator opens the section, but the right to write is decided for each
  // country by the scope.
  const mayEdit = governsCountry(scope, country);
  return (
    <section aria-label="Country code-set defaults">
      <PageCard title="Country defaults">
        <div className="crl-cs-stack">
          <p className="crl-cs-note">
            Set which code lists new facilities in a country use by default. Facilities can override these
            with their own settings.
          </p>
          {countries.data ? (
            <CountrySelect
              label="Country"
              w={300}
              empty="Select a country…"
              value={country}
              disabled={isEdited}
              countries={list}
              onChange={code => {
                setCountry(code);
                // The message speaks of the country left behind and would otherwise seem to be
                // about the new one.
                setStatus(undefined);
              }}
            />
          ) : countries.error ? (
            <LoadFailed
              what="The countries could not be loaded."
              error={countries.error}
              onRetry={countries.reload}
            />
          ) : (
            <p role="status">Loading countries…</p>
          )}
          <StatusLine of={status} onDismiss={() => setStatus(undefined)} />
          {country && (
            <>
              {!mayEdit && (
                <p className="crl-cs-note">{label} is outside the countries you govern: you can only read.</p>
              )}
              <CountryDefaults
                key={country}
                country={country}
                label={label}
                mayEdit={mayEdit}
                look={LOOK}
                onEdited={setEdited}
                onSaved={() => setStatus({ text: 'Country defaults saved.' })}
                onCleared={() =>
                  setStatus({
                    text: 'Country defaults cleared. Facilities in this country will use the platform default.',
                  })
                }
                onFailed={(error, otherwise) =>
                  setStatus({ text: apiErrorMessage(error, otherwise), isError: true })
                }
                askClear={() =>
                  prompt.confirm({
                    title: 'Clear country defaults?',
                    message: `All code-set defaults for ${country} will be removed. Facilities will fall back to the platform default (Velto catalogue only).`,
                    confirmLabel: 'Clear',
                    danger: true,
                  })
                }
              />
            </>
          )}
        </div>
      </PageCard>
    </section>
  );
}
