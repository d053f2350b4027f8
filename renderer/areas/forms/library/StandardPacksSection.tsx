/*
 * Offers packs of standard forms by department, to be adopted whole or one template at a time.
 * Both ways run through their own action but share one outcome: the sentence from packRules is
 * shown, the caller is told and the packs are handed over for reloading. Adopted templates turn
 * into links that open the resulting forms, so the list also serves as a record of what is already
 * there.
 */
import { Button, UnstyledButton } from '@mantine/core';
import { useState } from 'react';
import { counted } from '#core/display/counts';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { customFormsService } from '../services/customFormsService';
import type { StandardPack } from '../services/formLibrary';
import { FORM_STATUS_LABELS } from '../vocabulary';
import { adoptedText, packText } from './packRules';

interface StandardPacksSectionProps {
  onOpen: (formId: string) => void;
  onAdopted: () => void;
}

/** The forms that departments of one kind usually have, taken over in one step. */
export function StandardPacksSection({ onOpen, onAdopted }: StandardPacksSectionProps) {
  const packs = useLoaded({ load: () => customFormsService.libraryPacks() });
  // The last success message, shared by both actions, so a new success replaces the old text
  // whichever button brought it.
  const [said, setSaid] = useState('');
  // Common options of the two actions. Both resolve to a finished sentence, which is why a single
  // onDone can serve them.
  const told = {
    reload: packs,
    done: false as const,
    // The message is set here and the parent is told in the same step, so that it can bring its
    // own view up to date.
    onDone: (text: string) => {
      setSaid(text);
      onAdopted();
    },
  };
  // Adopts by department id, not by a pack id: a department stands for its pack.
  const adopt = useAction(
    async ({ departmentId }: StandardPack) => packText(await customFormsService.adoptPack(departmentId)),
    told,
  );
  // Takes the pack for the department and the template for its id and name; the service's answer
  // becomes the list of places that can't be limited.
  const adoptOne = useAction(
    async ({ departmentId, department }: StandardPack, { _id, name }: { _id: string; name: string }) =>
      adoptedText(name, department, await customFormsService.adoptTemplate(_id, { departmentId })),
    told,
  );
  // One adoption at a time: while either action runs, the adopt buttons of all packs are disabled,
  // which keeps the same template from being adopted twice by quick clicks.
  const isBusy = adopt.busy || adoptOne.busy;
  // The library below is of use without them.
  if (!packs.data?.length) return null;
  return (
    <section className="fm-packs">
      <h3>Standard packs for your departments</h3>
      <p>Adopting makes drafts limited to the department. Review each one, then publish it as usual.</p>
      <ActionError of={adopt} />
      <ActionError of={adoptOne} />
      {said && <p role="status">{said}</p>}
      {packs.data.map(pack => {
        // A missing toAdopt counts as 0, so such a pack shows the "All adopted" tag instead of a
        // button.
        const { departmentId, department, templates, toAdopt = 0 } = pack;
        // With 8 templates and 3 still to adopt this is 5, shown as "5 adopted"; at 0 the note is
        // left out.
        const adopted = templates.length - toAdopt;
        // The first argument of the running call is the pack, so only the button of that
        // department changes to "Adopting…".
        const isRunning = adopt.running?.[0].departmentId === departmentId;
        return (
          <div key={departmentId}>
            <header>
              <b>{department}</b>
              <small>
                {counted(templates.length, 'standard form')}
                {adopted > 0 && ` · ${adopted} adopted`}
              </small>
              {toAdopt > 0 ? (
                <Button
                  size="compact-sm"
                  variant="light"
                  disabled={isBusy}
                  onClick={() => void adopt.run(pack)}
                >
                  {isRunning ? 'Adopting…' : `Adopt the pack (${toAdopt})`}
                </Button>
              ) : (
                <Tag color="good">All adopted</Tag>
              )}
            </header>
            <ul>
              {templates.map(template => (
                <li key={template._id}>
                  {template.name}{' '}
                  {template.adopted.length > 0 ? (
                    <>
                      —{' '}
                      {template.adopted.map(({ _id, name, status }, place) => (
                        <span key={_id}>
                          {place > 0 && ', '}
                          <UnstyledButton className="fm-link" onClick={() => onOpen(_id)}>
                            {name}
                          </UnstyledButton>{' '}
                          ({FORM_STATUS_LABELS.label(status).toLowerCase()})
                        </span>
                      ))}
                    </>
                  ) : (
                    <UnstyledButton
                      className="fm-link"
                      disabled={isBusy}
                      onClick={() => void adoptOne.run(pack, template)}
                    >
                      Adopt for {department}
                    </UnstyledButton>
                  )}
                </li>
              ))}
            </ul>
          </div>
        );
      })}
    </section>
  );
}
