/*
 * Shows and edits the diagnoses of one visit: a search, the doctor's free text, chips of the usual
 * ones, the chosen list and a panel of those detected in the text. The parent holds the notes, and
 * edits go back to it through `change`; the card itself keeps just whether the last search was
 * answered offline. Options from the search and the chips go through `add`, those from the panel
 * through `confirm`, and both keep one row per id. Suspicion is stored as a list of ids beside the
 * diagnoses, so the two lists have to be changed together.
 */
import { ActionIcon, Chip, Textarea } from '@mantine/core';
import { IconCircleCheck, IconX } from '@tabler/icons-react';
import { useEffect, useState } from 'react';
import { DiagnosisLine } from '#areas/patients/shared/DiagnosisCombobox';
import { keepDiagnosisCopyFresh } from '#areas/patients/shared/diagnosis/diagnosisCopy';
import type { DiagnosisOption } from '#areas/patients/shared/diagnosis/diagnosisOption';
import { OFFLINE_NOTE, searchDiagnoses } from '#areas/patients/shared/diagnosis/searchDiagnoses';
import { RecordSearch } from '#ui/inputs/RecordSearch';
import { PageCard } from '#ui/page/PageCard';
import { type DetectedDiagnosis, findOptionByLabel } from '../prescribing/assist/detectedDiagnoses';
import { useDetectedDiagnoses } from '../prescribing/assist/useAssist';
import { ChipChoice } from './ChipChoice';
import { DetectedDiagnosesPanel } from './DetectedDiagnosesPanel';
import type { ChangeNotes, VisitNotes } from './visitRecord';
import { keyForm, type PickerOption } from './visitWords';

interface DiagnosisCardProps {
  notes: VisitNotes;
  /**
   * Takes a part of the notes, or a function that makes such a part from the notes as they stand
   * at that moment. Edits that may follow one another before the next render need the function.
   */
  change: ChangeNotes;
  usual: readonly PickerOption[];
}

/**
 * Case is ignored, so "j18.9" equals "J18.9". A missing or empty code matches nothing; otherwise
 * two diagnoses without a code would count as the same one.
 */
const sameCode = (a: PickerOption, code: string | undefined) =>
  Boolean(a.icdCode && code && a.icdCode.toLowerCase() === code.toLowerCase());

/** What the patient has: searched, picked, or written in the doctor's own words. */
export function DiagnosisCard({ notes, change, usual }: DiagnosisCardProps) {
  const { diagnoses, suspected, diagnosisText } = notes;
  const { detected } = useDetectedDiagnoses(diagnosisText);
  // Without a server only this device was asked: "none" would not be true.
  const [isOffline, setOffline] = useState(false);
  // The empty list runs this once per mount, not on each render while the doctor types.
  useEffect(keepDiagnosisCopyFresh, []);
  const search = async (text: string, signal: AbortSignal) => {
    const found = await searchDiagnoses(text, { limit: 12, signal });
    // An aborted search leaves the flag alone: its late answer could otherwise contradict what a
    // newer search has just found out.
    if (!signal.aborted) setOffline(found.offline);
    return found.options;
  };
  const add = (option: PickerOption) => {
    // A second pick of the same id changes nothing, so the list can use the id as its React key.
    if (!diagnoses.some(({ id }) => id === option.id)) change({ diagnoses: [...diagnoses, option] });
  };
  // A finding that is already listed adds no second row, but a suspected one still marks the row
  // as suspected. A certain finding leaves an earlier mark in place.
  const confirm = (found: DetectedDiagnosis) => {
    const name = found.name ?? '';
    // An entry of the usual list is preferred, by code first and then by label, so that the
    // confirmed diagnosis shares its id with the chip and the chip shows as chosen.
    const known = usual.find(option => sameCode(option, found.icdCode)) ?? findOptionByLabel(usual, name);
    // Without an id of its own, the finding gets one made from its name, which the duplicate check
    // below then compares.
    const id = found.id || keyForm(name);
    const option = known ?? { id, label: name, code: id, icdCode: found.icdCode ?? null };
    // Several may be confirmed at once, each on top of the one before.
    change(before => ({
      diagnoses: before.diagnoses.some(each => each.id === option.id)
        ? before.diagnoses
        : [...before.diagnoses, option],
      suspected:
        found.certainty === 'suspected' && !before.suspected.includes(option.id)
          ? [...before.suspected, option.id]
          : before.suspected,
    }));
  };
  const isSuspected = ({ id }: PickerOption) => suspected.includes(id);
  // Both lists go in one change: an id left behind in `suspected` would mark the diagnosis again
  // as soon as somebody added it anew.
  const remove = (option: PickerOption) =>
    change({
      diagnoses: diagnoses.filter(({ id }) => id !== option.id),
      suspected: suspected.filter(id => id !== option.id),
    });
  // Worked out from the list instead of being stored, so a usual diagnosis that came by search or
  // from the text lights up its chip too.
  const usualChosen = diagnoses.filter(({ id }) => usual.some(each => each.id === id));
  const chooseUsual = (chosen: readonly PickerOption[]) => {
    // The chips report the whole new choice, not the press. If A and B were chosen and only B
    // comes back, A is removed. If A was chosen and A and B come back, none is gone, `add` skips A
    // by its id and appends B.
    const left = usualChosen.find(each => !chosen.includes(each));
    if (left) remove(left);
    else chosen.forEach(add);
  };
  return (
    <PageCard
      title="Diagnoses"
      tools={
        <RecordSearch<DiagnosisOption>
          value={null}
          placeholder="Add by name or code"
          what="diagnoses"
          none={isOffline ? OFFLINE_NOTE : undefined}
          w={260}
          search={search}
          itemKey={({ id }) => id}
          itemName={({ label }) => label}
          drawItem={option => <DiagnosisLine option={option} />}
          onChange={option => option && add(option)}
        />
      }
    >
      <Textarea
        label="In your own words"
        autosize
        minRows={1}
        mb={6}
        value={diagnosisText}
        onChange={event => change({ diagnosisText: event.currentTarget.value })}
      />
      {/* Above what is chosen, and there as long as the form: the next press finds them where they were. */}
      <div className="vs-usual">
        <small className="vs-aside">Often here</small>
        <ChipChoice label="Frequent diagnoses" options={usual} chosen={usualChosen} onChange={chooseUsual} />
      </div>
      <ul className="vs-rows" aria-label="Chosen diagnoses">
        {diagnoses.map(option => (
          <li key={option.id}>
            <IconCircleCheck size={18} className="vs-done" aria-hidden="true" />
            <p>
              {option.label} <small>{option.icdCode}</small>
            </p>
            <Chip
              size="xs"
              variant="light"
              checked={isSuspected(option)}
              onChange={isNow =>
                change({
                  suspected: isNow ? [...suspected, option.id] : suspected.filter(id => id !== option.id),
                })
              }
            >
              suspected
            </Chip>
            <ActionIcon aria-label={`Remove ${option.label}`} onClick={() => remove(option)}>
              <IconX size={16} />
            </ActionIcon>
          </li>
        ))}
      </ul>
      <DetectedDiagnosesPanel
        detected={detected}
        text={diagnosisText}
        selected={diagnoses}
        onConfirm={confirm}
      />
    </PageCard>
  );
}
