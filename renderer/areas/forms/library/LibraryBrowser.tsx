/*
 * Shows a facility the library templates it can turn into drafts of its own, with a search, a
 * preview and links to copies it already has. The server chooses the templates, and the checkbox
 * asks it for a wider choice; the typed words filter what has been loaded without a new request.
 * Using a template or opening a copy is left to the caller. Adopting a standard pack reloads the
 * library here and then tells the caller, as both may show the new drafts.
 */
import { Button, Checkbox, UnstyledButton } from '@mantine/core';
import { useState } from 'react';
import { counted } from '#core/display/counts';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { LIBRARY_FIT_LABELS, wordFor } from '../services/builderWords';
import { customFormsService } from '../services/customFormsService';
import type { LibraryTemplate } from '../services/formLibrary';
import { LibraryTemplatePreview } from './LibraryTemplatePreview';
import { StandardPacksSection } from './StandardPacksSection';
import '../workspace/workspace.css';

interface LibraryBrowserProps {
  /** What was typed above the list. */
  q?: string;
  /**
   * Gets the whole template, not just its id; making the draft is up to the caller.
   */
  onUse: (template: LibraryTemplate) => void;
  /**
   * Gets the id of a form, such as a copy listed on a card, and not that of a library template.
   */
  onOpen: (formId: string) => void;
  /** There are new drafts. */
  onAdopted: () => void;
}

/** "12 questions · 1 standard block · for Nursing · district hospitals and above" */
const factsOf = ({ questions = 0, blocks, places, tiersLabel }: LibraryTemplate) =>
  [
    counted(questions, 'question'),
    blocks > 0 && counted(blocks, 'standard block'),
    places.length > 0 && `for ${places.join(', ')}`,
    tiersLabel,
  ]
    .filter(Boolean)
    .join(' · ');

/** Ready-made forms from the national library. */
export function LibraryBrowser({ q = '', onUse, onOpen, onAdopted }: LibraryBrowserProps) {
  // Starts off, so templates for departments the facility lacks are left out until they are asked
  // for.
  const [all, setAll] = useState(false);
  // The id of the template in preview; undefined keeps the preview unmounted.
  const [previewed, setPreviewed] = useState<string>();
  // The choice stands in view as well as in the request, so that the loaded list belongs to the
  // current state of the checkbox.
  const library = useLoaded({ view: [all], load: () => customFormsService.library({ all }) });
  // Both sides are compared in lower case and without outer spaces in the query: ' Triage ' finds
  // “ANC triage”. Spaces alone count as nothing typed.
  const typed = q.trim().toLowerCase();
  return (
    <div className="fm-library">
      <p>
        Ready-made forms from the national library, chosen for {library.data?.level ?? 'your facility'}. Using
        one makes your own draft: change it as you like, then publish it as usual.
      </p>
      <Checkbox
        size="xs"
        label="Also show templates for departments you do not have"
        checked={all}
        onChange={event => setAll(event.currentTarget.checked)}
      />
      <StandardPacksSection
        onOpen={onOpen}
        onAdopted={() => {
          // The new drafts can change the copies listed on the cards, so the library is loaded
          // again before the caller is told.
          void library.reload();
          onAdopted();
        }}
      />
      <Loaded from={library} failed="The library could not be loaded.">
        {({ templates }) => {
          // Every text includes the empty string, so with nothing typed all templates pass. A
          // match in either the name or the description is enough.
          const found = templates.filter(
            ({ name, description }) =>
              name.toLowerCase().includes(typed) || description.toLowerCase().includes(typed),
          );
          // An empty result has two causes: with words typed the search found nothing, without
          // them the server sent no templates.
          if (found.length === 0)
            return <p>{typed ? 'No template matches.' : 'No library templates for your level yet.'}</p>;
          // On a card, a department code such as OUTPATIENT_CLINIC reads “outpatient clinic”, and
          // its tag is coloured when the code is also in forYourDepartments.
          return (
            <div className="fm-cards">
              {found.map(template => (
                <article key={template._id} className="fm-card">
                  <header>
                    <b>{template.name}</b>
                    <Tag color={template.fit === 'suggested' ? 'good' : 'neutral'}>
                      {wordFor(LIBRARY_FIT_LABELS, template.fit)}
                    </Tag>
                  </header>
                  <p>{template.description}</p>
                  <small>{factsOf(template)}</small>
                  <span>
                    {template.departmentCodes.map(code => (
                      <Tag key={code} color={template.forYourDepartments.includes(code) ? 'info' : 'neutral'}>
                        {code.replaceAll('_', ' ').toLowerCase()}
                      </Tag>
                    ))}
                  </span>
                  {template.copies.length > 0 && (
                    <span>
                      {template.copies.length === 1 ? 'Your copy: ' : 'Your copies: '}
                      {template.copies.map(({ _id, name }, place) => (
                        <span key={_id}>
                          {place > 0 && ', '}
                          <UnstyledButton className="fm-link" onClick={() => onOpen(_id)}>
                            {name}
                          </UnstyledButton>
                        </span>
                      ))}
                    </span>
                  )}
                  <footer>
                    <Button size="xs" variant="default" onClick={() => setPreviewed(template._id)}>
                      Preview
                    </Button>
                    <Button size="xs" variant="light" onClick={() => onUse(template)}>
                      Use this template
                    </Button>
                  </footer>
                </article>
              ))}
            </div>
          );
        }}
      </Loaded>
      {previewed && <LibraryTemplatePreview templateId={previewed} onClose={() => setPreviewed(undefined)} />}
    </div>
  );
}
