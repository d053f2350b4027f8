/*
 * Lets a person pick a return, its period and its pages, shows the figures and saves the pages as
 * a PDF. The form, the open tab and the chosen pages are state of the frame and are reset together
 * when another form is picked; the period follows from the form's frequency. Form and days decide
 * what is loaded, and the one loaded answer feeds both the screen and the save, so the file is
 * made from the figures on view. Without an answer, or without a chosen page, nothing can be
 * saved.
 */
import { Button, Checkbox, Popover, UnstyledButton } from '@mantine/core';
import { IconArrowLeft, IconChevronDown, IconDownload } from '@tabler/icons-react';
import { useState } from 'react';
import { counted } from '#core/display/counts';
import { daysOfPeriod } from '#core/kit/periods';
import { holdsTyped } from '#core/kit/searchText';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { useToday } from '#ui/data/useToday';
import { PeriodPicker } from '#ui/inputs/PeriodPicker';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { SearchBox } from '#ui/page/Toolbar';
import { FormNote, GovernmentForm } from './GovernmentForm';
import {
  GOVERNMENT_REPORT_FORMS,
  type GovernmentFormDefinition,
  governmentFormOf,
  pageName,
} from './governmentForms';
import { loadGovernmentForm } from './loadGovernmentForm';
import { printSelectedFormPages } from './printForm';
import { periodSpan, returnPeriods } from './reportDays';
import './returns.css';

interface GovernmentFormsFrameProps {
  /** The form that it opens with; the first one when left out. */
  formId?: string;
  /** Back to the list of reports, where the frame was opened from there. */
  onBack?: () => void;
}

const allPages = (form: GovernmentFormDefinition) => form.pages.map((_, index) => index);

/** The facility's returns to the national health department: choose one, check it, save its pages. */
export function GovernmentFormsFrame({ formId = '', onBack }: GovernmentFormsFrameProps) {
  // An id that finds no form falls back to the first one. The id is read on the first render only:
  // a later change of the prop does not switch an open frame.
  const [form, setForm] = useState(() => governmentFormOf(formId) ?? GOVERNMENT_REPORT_FORMS[0]!);
  const [tab, setTab] = useState(0);
  const [chosen, setChosen] = useState<readonly number[]>(() => allPages(form));
  const { days, field, isOver } = useReturnPeriod(form);
  // Loading reads the form and the days, so the choice names all of them: the form's id and both
  // ends of the period.
  const answer = useLoaded({
    choice: [form.id, days.start, days.end],
    load: signal => loadGovernmentForm(form, days, signal),
  });
  // What is to be printed comes in as an argument, so the message names the form that was asked
  // for and not the one open by then. A print that reports no success leaves the message empty.
  const save = useAction(
    // Drawing takes a while, and another form may be open by the end.
    async (asked: Parameters<typeof printSelectedFormPages>[0]) =>
      (await printSelectedFormPages(asked)) ? `${asked.form.label} saved` : '',
    { done: said => said, failed: 'The PDF could not be saved.' },
  );

  const choose = (next: GovernmentFormDefinition) => {
    // Clicking the open form again must not lose its tab and its page choice.
    if (next === form) return;
    setForm(next);
    setTab(0);
    // Page indexes mean something only within their own form: index 6 of a seven-page return has
    // no page in a shorter one. So the new form starts with all of its own.
    setChosen(allPages(next));
    // The error told of a save of the form that is being left.
    save.clearError();
  };
  const { data } = answer;
  const pages = counted(chosen.length, 'page');
  return (
    <>
      {onBack && (
        <Button
          variant="subtle"
          size="compact-sm"
          color="gray"
          ml={-8}
          mb={4}
          leftSection={<IconArrowLeft size={16} />}
          onClick={onBack}
        >
          Back to Report Center
        </Button>
      )}
      <PageHeader title={form.label} detail={`National Department of Health · ${periodSpan(days)}`}>
        <PeriodPicker {...field} />
        <PagePicker form={form} chosen={chosen} onChange={setChosen} />
        <Button
          leftSection={<IconDownload size={16} />}
          disabled={!data || chosen.length === 0}
          loading={save.busy}
          onClick={() => data && void save.run({ form, loaded: data, days, chosen })}
        >
          Save {pages} as PDF
        </Button>
      </PageHeader>
      <ActionError of={save} />
      <div className="gr-work">
        <FormList form={form} onChoose={choose} />
        <div className="gr-form">
          {!isOver && (
            <FormNote>
              This period is not over yet: the figures are those until now, not of all of it.
            </FormNote>
          )}
          <Loaded from={answer} failed="Failed to load report data">
            {({ answer: figures, missing }) => (
              <>
                {missing.length > 0 && (
                  <FormNote>
                    The server sent nothing for {missing.join(', ')}. What is shown there as 0 or empty was
                    not counted.
                  </FormNote>
                )}
                <GovernmentForm
                  form={form}
                  data={figures}
                  startDate={days.start}
                  endDate={days.end}
                  activeTab={tab}
                  onTabChange={setTab}
                />
              </>
            )}
          </Loaded>
        </div>
      </div>
    </>
  );
}

/** A clerk goes through the returns of one month: monthly, quarterly and annual forms each keep their own period. */
function useReturnPeriod({ frequency }: GovernmentFormDefinition) {
  const today = useToday();
  const presets = returnPeriods(frequency, today);
  // Rests on the order of returnPeriods: for each frequency the second preset has to be the last
  // whole period, and it has to bring its own days.
  const lastWhole = presets[1]!;
  // Only what somebody chose is kept: a page that stays open for weeks would else offer a month that was sent long ago.
  const [code, setCode] = useKept(`government returns ${frequency}`, '');
  // Where the kept code yields no days, as before anybody has chosen, both the days and the
  // picker's value fall back to the last whole period, so the picker names what is loaded.
  const known = daysOfPeriod(code, presets, today);
  const days = known ?? lastWhole.days!(today);
  // Days are "YYYY-MM-DD" texts, which sort as dates do. The last day still counts as running: a
  // period that ends on 2025-03-31 is over from 2025-04-01, and until then the frame shows its
  // warning.
  return {
    days,
    isOver: days.end < today,
    field: {
      value: known ? code : lastWhole.value,
      onChange: setCode,
      presets,
      months: frequency === 'month',
    },
  };
}

interface PagePickerProps {
  form: GovernmentFormDefinition;
  /**
   * Indexes counted from 0; the labels show them from 1.
   */
  chosen: readonly number[];
  /**
   * Receives the whole new choice, not just the page that was clicked.
   */
  onChange: (chosen: number[]) => void;
}

function PagePicker({ form, chosen, onChange }: PagePickerProps) {
  const all = allPages(form);
  // With a single page there is nothing to choose, and the choice stays at that page, as only this
  // picker could take it away.
  if (all.length === 1) return null;
  // A click flips one page: the filter keeps each page for which "is chosen" and "was clicked"
  // differ. With 0 and 2 chosen of four, clicking 1 gives 0, 1, 2, and clicking 2 gives 0. Since
  // it walks all pages in order, the choice stays sorted however it was clicked together. It may
  // become empty, which disables the save button.
  return (
    <Popover position="bottom-end" width={300} trapFocus withRoles>
      <Popover.Target>
        <Button variant="default" rightSection={<IconChevronDown size={14} />}>
          Pages: {chosen.length} of {all.length}
        </Button>
      </Popover.Target>
      <Popover.Dropdown className="gr-pages" aria-label="Pages">
        {all.map(index => (
          <Checkbox
            key={index}
            label={`${index + 1} · ${pageName(form, index)}`}
            checked={chosen.includes(index)}
            onChange={() => onChange(all.filter(each => chosen.includes(each) !== (each === index)))}
          />
        ))}
      </Popover.Dropdown>
    </Popover>
  );
}

interface FormListProps {
  form: GovernmentFormDefinition;
  onChoose: (form: GovernmentFormDefinition) => void;
}

function FormList({ form, onChoose }: FormListProps) {
  const [search, setSearch] = useState('');
  // Narrows only the list: the count in the card's title stays that of all forms, and the open
  // form stays open when the search hides it.
  const found = GOVERNMENT_REPORT_FORMS.filter(({ label }) => holdsTyped(label, search));
  return (
    <PageCard title="Forms" count={GOVERNMENT_REPORT_FORMS.length}>
      <div className="gr-forms">
        <SearchBox value={search} onChange={setSearch} placeholder="Find a form" width={206} />
        <ul>
          {found.map(each => (
            <li key={each.id}>
              <UnstyledButton aria-current={each === form || undefined} onClick={() => onChoose(each)}>
                {each.label}
              </UnstyledButton>
            </li>
          ))}
        </ul>
        {found.length === 0 && <p className="gr-empty">No form of that name</p>}
      </div>
    </PageCard>
  );
}
