/*
 * Shows which diagnoses were found in a doctor's text and hands the pressed ones to the parent.
 * The findings are classified against what is already selected, then shown in three parts: new
 * ones to confirm, loose matches to pick from, and those written as absent, which are only named.
 * Nothing is kept here, so the parent has to pass a new selection before a confirmed entry is
 * classified differently.
 */
import { Button } from '@mantine/core';
import { IconCircleDashed } from '@tabler/icons-react';
import { Tag } from '#ui/badges/Tag';
import {
  type ClassifiedDiagnosis,
  classifyDetectedDiagnoses,
  type DetectedDiagnosis,
  groupPossibleMatches,
  isLooseMatch,
} from '../prescribing/assist/detectedDiagnoses';

interface DetectedDiagnosesPanelProps {
  /** Null while nobody can say. */
  detected: readonly DetectedDiagnosis[] | null;
  /**
   * Only tested for being blank; the findings themselves come in detected.
   */
  text: string;
  selected: readonly { label: string; icdCode?: string | null }[];
  /**
   * "Confirm all" calls this once for each entry within one press, before the parent has rendered
   * again, so a handler has to add to its latest selection and not to the one it was rendered
   * with.
   */
  onConfirm: (diagnosis: DetectedDiagnosis) => void;
}

interface FoundProps {
  entry: ClassifiedDiagnosis;
  /**
   * It is also joined with the diagnosis in the button's aria-label, since several buttons in a
   * list read the same.
   */
  word: 'Confirm' | 'Pick';
  hint: string;
  onConfirm: () => void;
}

/**
 * One row serves both lists. The tags warn that a match rests on spelling, or that the diagnosis
 * is only suspected, before somebody takes it over.
 */
const Found = ({ entry, word, hint, onConfirm }: FoundProps) => (
  <li>
    <IconCircleDashed size={18} aria-hidden="true" />
    <p title={hint}>
      {entry.name} <small>{entry.icdCode}</small> {entry.match === 'spelling' && <Tag>spelling?</Tag>}{' '}
      {entry.certainty === 'suspected' && <Tag>suspected</Tag>}
    </p>
    <Button
      variant="default"
      size="compact-sm"
      aria-label={`${word} ${entry.name}`}
      title={hint}
      onClick={onConfirm}
    >
      {word}
    </Button>
  </li>
);

/** The diagnoses that the doctor's own words name, to be taken over with one press. */
export function DetectedDiagnosesPanel(props: DetectedDiagnosesPanelProps) {
  const { detected, text, selected, onConfirm } = props;
  // Null has to be caught before the length is read: it means that nothing is known, so nothing is
  // claimed, while an empty list does say that the text names no diagnosis.
  if (!text.trim() || !detected) return null;
  if (detected.length === 0)
    return (
      <p className="vs-aside">No catalogue diagnosis found in this text. It will be saved as written.</p>
    );
  const entries = classifyDetectedDiagnoses(detected, selected);
  // Loose matches are kept out, so "Confirm all" cannot take over one that fits only partly; they
  // are picked one by one further down.
  const fresh = entries.filter(entry => entry.state === 'new' && !isLooseMatch(entry));
  const absent = entries.filter(({ state }) => state === 'absent');
  return (
    <>
      {fresh.length > 0 && (
        <>
          <small className="vs-aside">Detected diagnoses:</small>
          <ul className="vs-rows">
            {fresh.map(entry => (
              <Found
                key={entry.id ?? entry.name}
                entry={entry}
                word="Confirm"
                hint={`Found in your text: "${entry.matchedText ?? entry.name}"`}
                onConfirm={() => onConfirm(entry)}
              />
            ))}
          </ul>
        </>
      )}
      {fresh.length > 1 && (
        <Button variant="subtle" size="compact-sm" onClick={() => fresh.forEach(onConfirm)}>
          Confirm all
        </Button>
      )}
      {groupPossibleMatches(entries).map(({ word, items }) => (
        <div key={word}>
          <small className="vs-aside">Possible matches: “{word}”</small>
          <ul className="vs-rows">
            {items.map(entry => (
              <Found
                key={entry.id ?? entry.name}
                entry={entry}
                word="Pick"
                hint={`Only partly matches "${entry.matchedText}" — pick it if it is what you meant`}
                onConfirm={() => onConfirm(entry)}
              />
            ))}
          </ul>
        </div>
      ))}
      {absent.length > 0 && (
        <p className="vs-aside">
          Not counted (written as absent): {absent.map(({ name }) => name).join(', ')}
        </p>
      )}
    </>
  );
}
