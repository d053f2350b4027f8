/*
 * Edits a score: which questions count in it, the points of their choices, and the named bands of
 * its total. Patches go to two places, which is why each carries a code: the list of questions and
 * the bands belong to the score, while the points are stored with the options of the counted
 * questions. The possible range is worked out from the draft on each render, so it follows every
 * tick and every change of points, and it also sets the bounds of a new band.
 */
import { ActionIcon, Button, Checkbox, TextInput } from '@mantine/core';
import { IconPlus, IconX } from '@tabler/icons-react';
import { NumberField } from '#ui/inputs/NumberField';
import type { FormField, ScoreBand } from '../../services/formDefinition';
import { questionsForScore, scoreRange } from '../../services/formDraft';
import type { FormDraft } from '../../services/formPlaces';
import { ChoiceListEditor } from './ChoiceListEditor';

interface ScoreEditorProps {
  field: FormField;
  draft: FormDraft;
  /** Changes the score, or a question that counts in it. */
  onChangeField: (code: string, patch: Partial<FormField>) => void;
  /**
   * Asked about the counted questions, for their choice lists, and not about the score itself.
   */
  publishedOf: (code: string) => FormField | undefined;
}

export function ScoreEditor({ field, draft, onChangeField, publishedOf }: ScoreEditorProps) {
  const { code, scoreOf = [], scoreBands = [] } = field;
  const questions = questionsForScore(draft);
  const { min, max } = scoreRange(draft, field);
  // Removing the last band stores undefined and not an empty list.
  const setBands = (bands: readonly ScoreBand[]) =>
    onChangeField(code, { scoreBands: bands.length > 0 ? bands : undefined });
  // Replaces the band at one place and keeps the order. Emptied bounds arrive as 0, so a band
  // holds numbers and addBand can count on from them.
  const setBand = (place: number, patch: Partial<ScoreBand>) =>
    setBands(scoreBands.map((band, at) => (at === place ? { ...band, ...patch } : band)));
  const addBand = () => {
    // The first band starts at the lowest possible total, a later one right behind the last in the
    // list. With a range of 0 to 10 and a last band ending at 4, the new one is 5 to 10.
    const from = scoreBands.length > 0 ? scoreBands.at(-1)!.max + 1 : min;
    // The larger of the two keeps the band from ending before it starts: if the last band already
    // ends at 10, the new one is 11 to 11.
    setBands([...scoreBands, { min: from, max: Math.max(from, max), label: '' }]);
  };
  return (
    <>
      <fieldset className="fe-group">
        <legend>Questions that count</legend>
        {questions.map(question => {
          const isCounted = scoreOf.includes(question.code);
          // Unticking takes only the code out of the list, so the question keeps its points and
          // has them again when it is ticked once more. A ticked question goes to the end, which
          // makes the list follow the order of ticking and not that of the form.
          const others = scoreOf.filter(each => each !== question.code);
          return (
            <div key={question.code}>
              <Checkbox
                size="xs"
                label={question.label}
                checked={isCounted}
                onChange={() =>
                  onChangeField(code, { scoreOf: isCounted ? others : [...scoreOf, question.code] })
                }
              />
              {isCounted && (
                <ChoiceListEditor
                  field={question}
                  compact
                  withPoints
                  published={publishedOf(question.code)}
                  onChange={({ options }) => onChangeField(question.code, { options })}
                />
              )}
            </div>
          );
        })}
        {questions.length === 0 && (
          <p className="fe-hint">Add single-choice, dropdown or checkbox questions first.</p>
        )}
      </fieldset>
      <p>
        Possible total: {min} to {max}
      </p>
      <fieldset className="fe-group">
        <legend>Bands (optional)</legend>
        {scoreBands.map((band, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a band has no name before one is typed
          <div key={place} className="fe-band">
            <NumberField
              size="xs"
              aria-label={`Band ${place + 1} from`}
              value={band.min}
              onChange={from => setBand(place, { min: from === '' ? 0 : from })}
            />
            to
            <NumberField
              size="xs"
              aria-label={`Band ${place + 1} to`}
              value={band.max}
              onChange={to => setBand(place, { max: to === '' ? 0 : to })}
            />
            <TextInput
              size="xs"
              aria-label={`Band ${place + 1} label`}
              placeholder="e.g. High risk"
              value={band.label}
              onChange={event => setBand(place, { label: event.currentTarget.value })}
            />
            <ActionIcon
              size="sm"
              aria-label={`Remove band ${place + 1}`}
              onClick={() => setBands(scoreBands.filter((_, at) => at !== place))}
            >
              <IconX size={14} />
            </ActionIcon>
          </div>
        ))}
        <Button size="compact-xs" variant="subtle" leftSection={<IconPlus size={13} />} onClick={addBand}>
          Add band
        </Button>
      </fieldset>
    </>
  );
}
