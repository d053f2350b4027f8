/*
 * Gives a level authority two views of the code lists: the defaults of one country, and the lists
 * themselves. One view is mounted at a time, and each switch first asks about unsaved work. In the
 * country view the chosen country drives everything: it picks which active lists are offered as
 * first rows and which defaults are edited. Results go back to the surrounding console through
 * setError and setNotice.
 */
import { useState } from 'react';
import { inside, isRecord } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { LoadFailed } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { mayLeave } from '#ui/dialogs/unsaved';
import { PageCard } from '#ui/page/PageCard';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { ConsoleViewProps } from '../levels/LevelAuthorityConsole';
import { codeSetsService } from '../services/codeSetsService';
import { CountrySelect } from '../shared/CountrySelect';
import { countryLabel } from '../vocabulary';
import { CodeSetsView } from './CodeSetsView';
import { CountryDefaults, type DefaultsLook, emptyRow, sentRow } from './CountryDefaults';
import { logCodeSets } from './codeSetLog';
import { governsCountry } from './editingRights';
import './code-sets.css';

/**
 * Kept outside the components, so each render hands CountryDefaults the same object. It holds the
 * wording and the choices in which this console differs from other users of that editor.
 */
const LOOK: DefaultsLook = {
  words: { used: 'Enabled', order: 'Priority' },
  keepsHiddenDefault: true,
  mandatoryOnlyEdited: true,
  none: 'No defaults set for this country. Facilities use the platform default (Velto catalogue only).',
  edit: ['Edit defaults', 'Set defaults'],
  failed: {
    load: 'Could not load country code-set defaults.',
    save: 'Could not save country code-set defaults.',
    clear: 'Could not clear country defaults.',
  },
  savedAction: 'COUNTRY_CODE_SET_DEFAULTS_UPDATED',
  rows: ({ sets }) => sets,
  send: rows => rows.map(sentRow),
};

/** The code lists as the authority keeps them: what countries give their facilities, and the lists themselves. */
export function LevelAuthorityTab(props: ConsoleViewProps) {
  const [view, setView] = useState('countries');
  return (
    <>
      <div>
        <ViewTabs
          label="Code sets"
          value={view}
          onChange={async next => {
            // The view that is left gets unmounted and loses its state, so a refused mayLeave must
            // keep the current one.
            if (await mayLeave()) setView(next);
          }}
          options={[
            { value: 'countries', label: 'Country defaults' },
            { value: 'sets', label: 'Code lists' },
          ]}
        />
      </div>
      {view === 'sets' ? (
        <CodeSetsView scope={props.scope} countries={props.countries} />
      ) : (
        <ConsoleCountryDefaults {...props} />
      )}
    </>
  );
}

function ConsoleCountryDefaults({ scope, countries, setError, setNotice }: ConsoleViewProps) {
  // Empty means that no country is chosen: then only the selector shows, and neither the editor
  // nor a load error appears.
  const [country, setCountry] = useState('');
  const sets = useLoaded({ load: codeSetsService.listSets });
  const label = countryLabel(countries, country);
  // Clears an earlier error first, so that a success never stands beside the failure before it.
  const say = (text: string) => {
    setError('');
    setNotice(text);
  };
  // Two versions of a list are one choice, and lists of other countries none.
  const active = new Map(
    (sets.data ?? [])
      .filter(each => each.status === 'active' && (each.scope !== 'national' || each.countryCode === country))
      .map(({ key, name }) => [key, emptyRow(key, name, 20)]),
  );
  // A Map holds one entry per key: with two active versions of a key, the first sets the place in
  // the list and the last sets the name. The editor is keyed by country, so choosing another one
  // starts it afresh instead of carrying rows over.
  return (
    <PageCard title="Country code-set defaults">
      <div className="crl-cs-stack">
        <p className="crl-cs-note">
          Set the default diagnosis code lists for a country. Facilities without their own settings inherit
          these. A list marked <b>reporting mandatory</b> cannot be removed by a facility admin.
        </p>
        <CountrySelect
          label="Country:"
          w={300}
          empty="Select a country…"
          value={country}
          countries={countries.filter(({ code }) => governsCountry(scope, code))}
          onChange={async code => {
            if (await mayLeave()) setCountry(code);
          }}
        />
        {country && Boolean(sets.error) && !sets.data && (
          <LoadFailed
            what="The code lists to begin with could not be loaded."
            error={sets.error}
            onRetry={sets.reload}
          />
        )}
        {country && (
          <CountryDefaults
            key={country}
            country={country}
            label={label}
            look={LOOK}
            mayEdit
            first={[...active.values()]}
            onSaved={() => say(`Code-set defaults for ${label} saved.`)}
            onCleared={() => {
              logCodeSets('COUNTRY_CODE_SET_DEFAULTS_CLEARED', 'CountryCodeSetDefaults', country);
              say(`Defaults cleared for ${label}. Facilities fall back to the platform default.`);
            }}
            setError={setError}
            onFailed={(error, otherwise) => {
              // A server answer can hold several messages under data.message; ['A', 'B'] is shown
              // as "A; B". Anything other than an array goes to apiErrorMessage with the fallback
              // text.
              const { message } = inside(isRecord(error) ? error.data : undefined);
              setError(Array.isArray(message) ? message.join('; ') : apiErrorMessage(error, otherwise));
            }}
          />
        )}
      </div>
    </PageCard>
  );
}
