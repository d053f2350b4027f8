/*
 * Edits where one library template is offered: a mark for each tier, and department and country
 * codes typed as comma-separated text. The form keeps two copies of its values, the last saved and
 * the current, and their difference tells whether there is something unsaved. Saving turns the
 * text into code lists, shows the warnings the server answers with, makes the sent values the new
 * baseline and hands the answer to the caller.
 */
import { Alert, Button, Select, TextInput } from '@mantine/core';
import { useState } from 'react';
import { CANONICAL_TIERS } from '#areas/facility/vocabulary';
import { useBannerAction } from '#ui/data/banners';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { PageCard } from '#ui/page/PageCard';
import { customFormsErrorText, formLibraryApi } from '../services/customFormsService';
import type { LibraryRow } from '../services/formGovernance';
import { EVERYWHERE, LIBRARY_TIER_MARKS, typedCodes, withMark } from './libraryRules';
import '../governance/governance.css';

/**
 * Taken from the service call, so it follows any change in what setOffered answers.
 */
type SavedOffer = Awaited<ReturnType<typeof formLibraryApi.setOffered>>;

interface LibraryTemplateOfferEditorProps {
  template: LibraryRow;
  onSaved: (answer: SavedOffer) => void;
  setError: (text: string) => void;
}

/** At which levels, for which departments and in which countries facilities find a template. */
export function LibraryTemplateOfferEditor(props: LibraryTemplateOfferEditorProps) {
  const { template, onSaved, setError } = props;
  // Read from the template on mount only; a later template prop does not overwrite what is being
  // typed. The caller therefore keys this editor by template id. A template without tiers starts
  // from EVERYWHERE.
  const [first, setFirst] = useState({
    tiers: template.tiers || EVERYWHERE,
    departments: template.departmentCodes.join(', '),
    countries: template.countries.join(', '),
  });
  const [offered, setOffered] = useState(first);
  const [warnings, setWarnings] = useState<readonly string[]>([]);
  // Compares the objects, not their contents. Both states start as the same object and each edit
  // makes a new one, so typing a letter and deleting it again still counts as unsaved.
  useUnsaved(offered !== first);
  // The notice setter does nothing here, because the caller words the success message itself in
  // onSaved.
  const save = useBannerAction(
    { setError, setNotice: () => {} },
    async () => {
      const answer = await formLibraryApi.setOffered(template._id, {
        tiers: offered.tiers,
        departmentCodes: typedCodes(offered.departments),
        countries: typedCodes(offered.countries),
      });
      // Replaces the warnings of the save before, so an answer without warnings clears them.
      setWarnings(answer.warnings);
      // Uses the very object that was sent. If the form was edited while the save ran, the current
      // object is a different one and stays marked as unsaved.
      setFirst(offered);
      onSaved(answer);
    },
    { describe: customFormsErrorText },
  );
  return (
    <PageCard title={`Where “${template.name}” is offered`}>
      <div className="fg-stack">
        {warnings.map(warning => (
          <Alert key={warning} color="yellow">
            {warning}
          </Alert>
        ))}
        <div className="fg-tiers">
          {CANONICAL_TIERS.codes.map((tier, index) => (
            <Select
              key={tier}
              label={`Tier ${tier}`}
              title={CANONICAL_TIERS.label(tier)}
              data={LIBRARY_TIER_MARKS}
              allowDeselect={false}
              value={offered.tiers[index] ?? '-'}
              onChange={mark =>
                mark && setOffered(before => ({ ...before, tiers: withMark(before.tiers, index, mark) }))
              }
            />
          ))}
        </div>
        <div className="fg-row">
          <TextInput
            label="For department templates (codes, comma-separated; empty = any facility)"
            placeholder="e.g. CARDIOLOGY, DENTAL"
            className="fg-wide"
            value={offered.departments}
            onChange={event => {
              // Read before the updater is passed on: React may run the updater after the event is
              // over, when currentTarget is no longer set.
              const departments = event.currentTarget.value;
              setOffered(before => ({ ...before, departments }));
            }}
          />
          <TextInput
            label="For countries (ISO codes, comma-separated; empty = every country)"
            placeholder="e.g. FJ, WS"
            className="fg-wide"
            value={offered.countries}
            onChange={event => {
              // Kept as typed until saving, so a half-written code or a trailing comma is not
              // rewritten under the cursor.
              const countries = event.currentTarget.value;
              setOffered(before => ({ ...before, countries }));
            }}
          />
        </div>
        <p className="fg-note">
          If you govern only some countries, you can offer a template only to those countries, not to every
          country. Where the form appears (the bar under the editor) travels with every copy, without
          departments: each facility chooses its own.
        </p>
        <div>
          <Button loading={save.busy} onClick={() => void save.run()}>
            Save where it is offered
          </Button>
        </div>
      </div>
    </PageCard>
  );
}
