/*
 * Edits one level scheme, or creates one, as a local draft that reaches the server only through
 * the preview panel. Changes replace the draft object, and its difference from the opening state
 * drives both the unsaved guard and the kept typing. Saving first compares the draft with what the
 * server holds now, then creates or saves, then clears the guard before the parent is told.
 * Facility counts from the stored scheme decide what is locked: the country, the numbers of used
 * levels and the removal of levels or of the whole scheme.
 */
import { ActionIcon, Button, Checkbox, Select, TextInput } from '@mantine/core';
import { IconPlus, IconTrash } from '@tabler/icons-react';
import { useRef, useState } from 'react';
import type { LevelScheme } from '#core/access/policyRecords';
import { describePolicyError, levelAuthorityService } from '#core/access/policyServices';
import { asText, inside, isRecord } from '#core/kit/answers';
import { useBannerAction } from '#ui/data/banners';
import { ChangePreview } from '#ui/dialogs/ChangePreview';
import { keptTyping, useKeptTyping } from '#ui/dialogs/keptTyping';
import { settleMeanwhile } from '#ui/dialogs/meanwhile';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { NumberField } from '#ui/inputs/NumberField';
import { PageCard } from '#ui/page/PageCard';
import { CountrySelect } from '../shared/CountrySelect';
import { LastChange } from '../shared/LastChange';
import { CANONICAL_TIERS } from '../vocabulary';
import type { ConsoleViewProps } from './LevelAuthorityConsole';
import {
  type DraftLevel,
  emptyScheme,
  governedCountries,
  levelsText,
  nextSchemeLevel,
  plural,
  type SchemeDraft,
  savedSchemeText,
  schemeBody,
  schemeDraft,
  typedSchemeCode,
} from './levelRules';
import { SchemeChangePreview } from './SchemeChangePreview';

interface SchemeEditorProps extends ConsoleViewProps {
  /** Missing for a new one. */
  scheme?: LevelScheme;
  /** Whose levels may be copied. */
  others: readonly LevelScheme[];
  /**
   * Leaves without saving; onSaved is called instead after a save and also after a deletion.
   */
  onClose: () => void;
  onSaved: () => void;
}

/** A refused scheme says everything that is wrong with it at once. */
function problemsText(error: unknown): string {
  // The error may have any shape, so its data is read only if the error is a record.
  const { problems } = inside(isRecord(error) ? error.data : undefined);
  // Entries without text are dropped, so they leave no stray spaces in the joined message.
  const texts = Array.isArray(problems) ? problems.map(asText).filter(Boolean) : [];
  // With no usable problem in the list, the join is empty and the general description of the error
  // takes over.
  return texts.join(' ') || describePolicyError(error);
}

/**
 * The tier select works with strings, while the draft holds numbers: options are converted here,
 * and the choice is turned back with Number.
 */
const TIER_NUMBERS = CANONICAL_TIERS.codes.map(String);

/** The levels of a scheme, and beside them whom a change would touch. */
export function SchemeEditor(props: SchemeEditorProps) {
  const { scheme, others, scope, countries, setError, setNotice, onClose, onSaved } = props;
  // Has no setter on purpose of identity: this one object stays the reference for "unchanged" as
  // long as the editor is mounted. A later scheme prop doesn't replace it, so another scheme needs
  // a fresh mount.
  const [first] = useState<SchemeDraft>(() => (scheme ? schemeDraft(scheme) : emptyScheme(scope)));
  // Typing is kept per scheme code; new schemes have none yet and share the key with the empty
  // ending.
  const kept = `scheme ${scheme?.schemeCode ?? ''}`;
  // Kept typing is laid over the opening state, so a field that it lacks still has a value. The
  // merged object is a new one and therefore counts as unsaved from the first render.
  const [draft, setDraft] = useState<SchemeDraft>(() => {
    const before = keptTyping<SchemeDraft>(kept);
    return before ? { ...first, ...before } : first;
  });
  // The server state that the draft was last reconciled with. It starts as the opening state and
  // moves on in settle, while first stays fixed; a ref suffices since nothing rendered depends on
  // it.
  const known = useRef(first);
  // A copy of the reason typed in the preview panel, passed up by onTyped, because deleting and
  // cancelling happen outside that panel's own save.
  const [reason, setReason] = useState('');
  const prompt = usePrompt();
  const isNew = !scheme;
  // A new scheme is never read-only. A read-only one hides the preview panel and is offered the
  // full country list instead of only the governed countries, since its country may lie outside
  // the user's scope.
  const readOnly = scheme !== undefined && !scheme.editable;
  // Compares identity, not content: typing a letter and deleting it again still counts as unsaved,
  // because each change makes a new object.
  const guard = useUnsaved(draft !== first);
  // An untouched draft passes undefined, so merely opening a scheme gives nothing to keep.
  const forget = useKeptTyping(kept, draft !== first ? draft : undefined);
  // Shared by saving and deleting. The guard and the kept typing are cleared before onSaved, so
  // the parent takes over when no unsaved state is left.
  const finish = () => {
    guard.saved();
    forget();
    onSaved();
  };
  // Merges into the latest state, so changes to different fields in one event don't undo each
  // other.
  const change = (changes: Partial<SchemeDraft>) => setDraft(before => ({ ...before, ...changes }));
  // Finds the level by its key and not by its number, which can be edited and may be duplicated
  // while typing. The list comes from the current render, so two calls in one event would keep
  // only the second.
  const changeLevel = (key: string, changes: Partial<DraftLevel>) =>
    change({ levels: draft.levels.map(level => (level.key === key ? { ...level, ...changes } : level)) });

  // A level's number identifies it, and facilities keep it.
  const stored = new Map((scheme?.levels ?? []).map((level, index) => [first.levels[index]?.key, level]));
  // The map pairs stored levels with draft keys by position, which relies on schemeDraft keeping
  // their order. A level added in the form isn't in the map and counts as 0, so it can be
  // renumbered and removed.
  const usageOf = ({ key }: DraftLevel) => stored.get(key)?.facilityCount ?? 0;
  // Adds up the stored levels, with a missing count as 0: 3, none and 4 make 7. Above 0 the
  // country is fixed and the delete button is gone; a new scheme gives 0.
  const used = scheme?.levels.reduce((sum, { facilityCount = 0 }) => sum + facilityCount, 0) ?? 0;

  // Failures go through problemsText, as they do for saving, and success ends in finish, so the
  // deleted scheme's typing isn't kept.
  const remove = useBannerAction(
    { setError, setNotice },
    async () => {
      await levelAuthorityService.deleteScheme(draft.schemeCode, reason.trim());
      return `${draft.schemeCode} deleted.`;
    },
    {
      describe: problemsText,
      onDone: finish,
    },
  );
  const askRemove = async () => {
    // The same minimum of 3 as the reason field of the preview, but checked on the trimmed text: "
    // ab " has 2 characters and stops here, before the confirmation is asked.
    if (reason.trim().length < 3)
      return setError('Write a reason in the box (shown after Preview) before deleting.');
    const agreed = await prompt.confirm({
      title: `Delete the ${draft.schemeCode} scheme?`,
      message: 'No facility uses it. This cannot be undone.',
      confirmLabel: 'Delete scheme',
      danger: true,
    });
    if (agreed) await remove.run();
  };
  /** A scheme is saved as a whole: what a colleague has changed since it was opened is asked about. */
  const settle = async () => {
    // A new scheme has no stored state that could have changed meanwhile.
    if (!scheme) return;
    // Takes the last known state, the draft and a fresh read, and gives back the content to go on
    // with and the new state to compare with next time.
    const { chosen, before } = await settleMeanwhile(known.current, draft, {
      read: async () => {
        // The whole list is read and searched by code; if the scheme is no longer in it, read
        // answers undefined.
        const now = (await levelAuthorityService.listAdminSchemes()).find(
          ({ schemeCode }) => schemeCode === scheme.schemeCode,
        );
        return now && schemeDraft(now);
      },
      parts: [{ label: 'Levels', fields: ['levels'], text: levelsText }],
    });
    // Moved on before the possible throw below, so the next attempt compares with the state just
    // read and not with the older one.
    known.current = before;
    // Compared by content, because the chosen object may be a different one with the same fields.
    // Equal content lets the save go ahead.
    if (JSON.stringify(chosen) === JSON.stringify(draft)) return;
    setDraft(chosen);
    // Throwing keeps the save from running: the body in hand was built and previewed from the
    // earlier draft, without the merged changes now in the form.
    throw new Error('Your colleague’s changes are in the form now. Preview it again before you save it.');
  };
  // Replaces all levels of the draft and leaves code, name and country alone. An unknown or null
  // code changes nothing, and the select's fixed null value makes it act like a menu.
  const copy = (code: string | null) => {
    const source = others.find(({ schemeCode }) => schemeCode === code);
    if (source) change({ levels: schemeDraft(source).levels });
  };

  return (
    <div className="la-editor" data-single={readOnly || undefined}>
      <PageCard
        title={isNew ? 'New scheme' : scheme.name}
        tools={
          <Button variant="subtle" size="xs" onClick={() => guard.leave(onClose)}>
            All schemes
          </Button>
        }
      >
        <div className="la-stack">
          <div className="la-row">
            {isNew && (
              <TextInput
                label="Code"
                placeholder="Code, e.g. PK_MOH"
                w={150}
                value={draft.schemeCode}
                onChange={event => change({ schemeCode: typedSchemeCode(event.currentTarget.value) })}
              />
            )}
            <TextInput
              label="Name"
              className="la-wide"
              placeholder="Name, e.g. Pakistan public health facilities"
              disabled={readOnly}
              value={draft.name}
              onChange={event => change({ name: event.currentTarget.value })}
            />
          </div>
          <div className="la-row">
            <CountrySelect
              label="Country"
              countries={readOnly ? countries : governedCountries(countries, scope)}
              empty={scope.global || readOnly ? 'Generic — any country' : undefined}
              disabled={readOnly || used > 0}
              value={draft.countryCode}
              onChange={countryCode => change({ countryCode })}
            />
            <Checkbox
              label="Active (can be assigned)"
              pb={8}
              disabled={readOnly}
              checked={draft.isActive}
              onChange={event => change({ isActive: event.currentTarget.checked })}
            />
          </div>
          <LastChange of={scheme} />
          {!readOnly && used > 0 && (
            <p className="la-note">
              {used.toLocaleString('en')} {plural(used, 'facility uses', 'facilities use')} this scheme, so
              its country is fixed and its used levels can't be removed.
            </p>
          )}
          {isNew && others.length > 0 && (
            <Select
              label="Start from:"
              placeholder="Copy levels from another scheme…"
              data={others.map(({ schemeCode, name }) => ({
                value: schemeCode,
                label: `${name} (${schemeCode})`,
              }))}
              value={null}
              onChange={copy}
            />
          )}
          <table className="la-table la-levels" aria-label="Levels">
            <thead>
              <tr>
                <th>No.</th>
                <th>Code</th>
                <th>Name</th>
                <th>Canonical tier</th>
                <th data-number>Facilities</th>
                <th aria-label="Remove" />
              </tr>
            </thead>
            <tbody>
              {draft.levels.map(level => {
                // The key ties inputs to the row, so it keeps its place and focus even while its
                // number or code is being edited.
                const { key, levelValue, levelCode, label, canonicalTier } = level;
                const usage = usageOf(level);
                // The tier as stored, or undefined for a level added in the form, which therefore
                // is never marked as moved. Stored 2 and chosen 3 marks the row and shows "was
                // tier 2".
                const before = stored.get(key)?.canonicalTier;
                const hasMoved = before !== undefined && before !== canonicalTier;
                // Names the row's controls for assistive technology; without a label, number 4 is
                // called "level 4".
                const name = label || `level ${levelValue}`;
                // Usage locks only the number and the removal of a level; its code, name and tier
                // stay editable. The last remaining level can't be removed either, so removal
                // never empties the scheme.
                return (
                  <tr key={key} data-changed={hasMoved || undefined}>
                    <td>
                      {readOnly || usage > 0 ? (
                        levelValue
                      ) : (
                        <NumberField
                          aria-label={`Number of ${name}`}
                          w={42}
                          size="xs"
                          min={1}
                          max={99}
                          decimals={0}
                          value={levelValue}
                          onChange={value => changeLevel(key, { levelValue: value })}
                        />
                      )}
                    </td>
                    <td>
                      <TextInput
                        aria-label={`Code of ${name}`}
                        w={50}
                        size="xs"
                        disabled={readOnly}
                        value={levelCode}
                        onChange={event => changeLevel(key, { levelCode: event.currentTarget.value })}
                      />
                    </td>
                    <td>
                      <TextInput
                        aria-label={`Name of level ${levelValue}`}
                        size="xs"
                        disabled={readOnly}
                        value={label}
                        onChange={event => changeLevel(key, { label: event.currentTarget.value })}
                      />
                    </td>
                    <td>
                      <div className="la-tier">
                        <Select
                          aria-label={`Canonical tier of ${name}`}
                          size="xs"
                          w={58}
                          allowDeselect={false}
                          comboboxProps={{ width: 290, position: 'bottom-start' }}
                          data={TIER_NUMBERS}
                          renderOption={({ option }) =>
                            `${option.value} — ${CANONICAL_TIERS.label(option.value)}`
                          }
                          disabled={readOnly}
                          value={String(canonicalTier)}
                          onChange={tier => changeLevel(key, { canonicalTier: Number(tier) })}
                        />
                        <span>
                          {CANONICAL_TIERS.label(canonicalTier)}
                          {hasMoved && <small>was tier {before}</small>}
                        </span>
                      </div>
                    </td>
                    <td data-number>{usage > 0 ? usage.toLocaleString('en') : '—'}</td>
                    <td>
                      {!readOnly && (
                        <ActionIcon
                          variant="transparent"
                          aria-label={`Remove ${name}`}
                          title={usage > 0 ? 'Facilities use this level' : 'Remove level'}
                          disabled={usage > 0 || draft.levels.length === 1}
                          onClick={() => change({ levels: draft.levels.filter(each => each.key !== key) })}
                        >
                          <IconTrash size={16} />
                        </ActionIcon>
                      )}
                    </td>
                  </tr>
                );
              })}
            </tbody>
          </table>
          {!readOnly && (
            <div className="la-buttons">
              <Button
                variant="subtle"
                size="xs"
                leftSection={<IconPlus size={14} />}
                onClick={() => change({ levels: [...draft.levels, nextSchemeLevel(draft.levels)] })}
              >
                Add level
              </Button>
              {scheme && used === 0 && (
                <Button
                  variant="subtle"
                  color="red"
                  size="xs"
                  loading={remove.busy}
                  onClick={() => void askRemove()}
                >
                  Delete scheme
                </Button>
              )}
            </div>
          )}
        </div>
      </PageCard>
      {!readOnly && (
        <PageCard title="What would change">
          <ChangePreview
            of={{ ...(isNew && { schemeCode: draft.schemeCode }), ...schemeBody(draft) }}
            ready={draft.name.trim() !== '' && (!isNew || draft.schemeCode !== '')}
            check={body =>
              isNew
                ? levelAuthorityService.previewNewScheme(body)
                : levelAuthorityService.previewScheme(draft.schemeCode, body)
            }
            apply={async (body, answers, { facilities }) => {
              // Has to come before the write: it may throw, and then nothing is sent.
              await settle();
              // A new scheme carries its code inside the body, while a stored one is addressed by
              // the code beside it and sends none in the body.
              if (isNew) await levelAuthorityService.createScheme(body, answers.reason);
              else await levelAuthorityService.saveScheme(draft.schemeCode, body, answers.reason);
              // The count comes from the preview that was applied, not from the server's answer to
              // the save.
              return savedSchemeText(draft, isNew, facilities.length);
            }}
            submit={preview => {
              // The button states the effect before it is pressed: 3 facilities give "Save scheme:
              // 3 facilities change", and 0 leaves the bare verb.
              const count = preview.facilities.length;
              const effect =
                count > 0 ? `: ${count} ${plural(count, 'facility changes', 'facilities change')}` : '';
              return (isNew ? 'Create scheme' : 'Save scheme') + effect;
            }}
            blocked={({ blocked }) =>
              blocked.length > 0 && blocked.map(problem => <p key={problem}>{problem}</p>)
            }
            ask={{
              reason: {
                kind: 'reason',
                min: 3,
                missing: 'A reason is required.',
                placeholder: 'Reason (recorded in the audit log), e.g. Ministry of Health circular 12/2026',
              },
            }}
            describe={problemsText}
            banners={{ setError, setNotice }}
            onTyped={answers => setReason(asText(answers.reason))}
            // Whoever had typed a reason was asked by then.
            onCancel={() => (reason.trim() ? onClose() : guard.leave(onClose))}
            onDone={finish}
          >
            {preview => <SchemeChangePreview preview={preview} />}
          </ChangePreview>
        </PageCard>
      )}
    </div>
  );
}
