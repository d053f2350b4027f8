/*
 * Shows the dialog in which an alert rule is made or changed, with RuleEffect beside the fields
 * reading the same unsaved form. useDraft holds the values, checks them with checkRule and saves
 * them: a new rule goes out whole through ruleBody, a changed one as the differences that
 * ruleChanges finds. The programme decides which indicators are loaded and the level which places
 * are offered, so changing either clears the choice that hung on it. For an existing rule the
 * stored state can be read again, and the edited ref carries it over to the save.
 */
import { SegmentedControl, Select, Switch, TextInput } from '@mantine/core';
import { useMemo, useRef } from 'react';
import { capital } from '#core/kit/words';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import type { RecordPart } from '#ui/dialogs/meanwhileRules';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { NumberText } from '#ui/inputs/NumberText';
import { recordInList } from '../../services/recordInList';
import { type SurveillanceAlertRule, surveillanceAlertRuleOf } from '../../services/surveillanceAlertRule';
import { surveillanceApiClient } from '../../services/surveillanceApiClient';
import { surveillanceIndicatorOf, surveillanceProgrammeOf } from '../../services/surveillanceProgramme';
import { useAreas } from '../../shared/useAreas';
import { useGeoScope } from '../../shared/useGeoScope';
import { useSurveillanceNames } from '../../shared/useSurveillanceNames';
import { RuleEffect } from './RuleEffect';
import { ruleChanges } from './ruleChanges';
import {
  ALERT_RULE_DEFAULTS,
  ALERT_SEVERITIES,
  type AlertRuleForm,
  checkRule,
  formOfRule,
  levelsWithin,
  ruleBody,
  silenceText,
} from './ruleRules';
import '../alerts.css';

/**
 * onCreated runs after a change as well as after a creation, since it is handed to the draft as
 * onDone in both cases.
 */
interface AlertRuleEditorProps {
  /** The rule that is changed; without one it is a new one. */
  editRule?: SurveillanceAlertRule;
  onClose: () => void;
  onCreated: (rule: SurveillanceAlertRule) => void;
}

/**
 * The values are those that checkRule, ruleBody and ruleEffect compare with. The last two take
 * whatever is not 'percent' as an absolute threshold, so a third kind needs a branch there too.
 */
const TRIGGERS = [
  { value: 'percent', label: 'More than usual' },
  { value: 'absolute', label: 'So many cases' },
];
const severities = ALERT_SEVERITIES.map(value => ({ value, label: capital(value) }));

/**
 * Finds one rule by its id by going through the paged list of rules. The result can be empty,
 * which the caller has to allow for.
 */
const ruleNow = (id: string) =>
  recordInList(
    id,
    paging => surveillanceApiClient.getAlertRules(paging),
    surveillanceAlertRuleOf,
    'alertRules',
  );

/** What is decided as one: a number without its kind would be another threshold. */
const PARTS: RecordPart<AlertRuleForm>[] = [
  { label: 'Programme', fields: ['programCode', 'indicatorId'], text: form => form.programCode },
  { label: 'Area', fields: ['geographyLevel', 'geographyCode'] },
  {
    label: 'Threshold',
    fields: ['triggerType', 'thresholdPercent', 'thresholdValue'],
    // Both thresholds stay in the form when the trigger is switched, so the kind decides which one
    // is told: '150' with percent reads "150% above baseline", '5' with absolute "5 cases a day".
    text: form =>
      form.triggerType === 'percent'
        ? `${form.thresholdPercent}% above baseline`
        : `${form.thresholdValue} cases a day`,
  },
  { label: 'Baseline', fields: ['baselineWindowDays'], text: form => `${form.baselineWindowDays} days` },
  {
    label: 'Season',
    fields: ['useSeasonalAdjustment', 'seasonalWindowWeeks'],
    // The number of weeks stays in the form while the switch is off, so the switch is asked first.
    text: form => (form.useSeasonalAdjustment ? `${form.seasonalWindowWeeks} weeks` : 'Not compared'),
  },
  {
    label: 'Suppression',
    fields: [
      'suppressionEnabled',
      'suppressionStartDate',
      'suppressionEndDate',
      'plannedEventLabel',
      'suppressionReason',
    ],
    // Dates may still stand in the form after the silence was switched off; they are told only
    // while it is on.
    text: form =>
      form.suppressionEnabled
        ? silenceText({ startDate: form.suppressionStartDate, endDate: form.suppressionEndDate })
        : 'None',
  },
];

/** A rule, and beside it what it means in cases. */
export function AlertRuleEditor({ editRule, onClose, onCreated }: AlertRuleEditorProps) {
  const { countryCode, countryName, geoLevel } = useGeoScope();
  const areas = useAreas();
  const { facilityOptions } = useSurveillanceNames();
  const levels = levelsWithin(geoLevel);
  /** As the server has it when it is saved: what is taken back by name follows from that. */
  const edited = useRef(editRule);
  // A new rule starts at the widest level that the user may choose, not at the 'country' of the
  // defaults: for a district user the levels are district and facility, so it starts at district,
  // which the Level field offers.
  const draft = useDraft({
    first: editRule
      ? formOfRule(editRule)
      : { ...ALERT_RULE_DEFAULTS, geographyLevel: levels[0] ?? 'country' },
    check: checkRule,
    save: async (form, before) => {
      // The edited rule goes along as the third argument because ruleBody needs it to know what
      // must be taken back with null. Where the draft hands over no earlier form, the stored rule
      // itself is what the changes are measured against.
      const answer = edited.current
        ? await surveillanceApiClient.updateAlertRule(
            edited.current._id,
            ruleChanges(form, before ?? formOfRule(edited.current), edited.current),
          )
        : await surveillanceApiClient.createAlertRule(ruleBody(form));
      const saved = surveillanceAlertRuleOf.written(answer);
      // Of a server that only says yes the list tells the rest.
      return editRule && !saved.indicatorId ? editRule : saved;
    },
    meanwhile: editRule && {
      read: async () => {
        // If the rule is no longer found in the list, the copy known so far stays. Setting the ref
        // here is what makes a later save compare with the fresh state instead of the one the
        // dialog was opened with.
        edited.current = (await ruleNow(editRule._id)) ?? edited.current;
        return edited.current && formOfRule(edited.current);
      },
      parts: PARTS,
    },
    done: editRule ? 'Rule saved' : 'Rule created',
    failed: 'Failed to save rule',
    onDone: onCreated,
  });
  const { values: form, change } = draft;

  const programmes = useLoaded({
    load: async signal =>
      surveillanceProgrammeOf.list(await surveillanceApiClient.getProgrammes({ limit: 100 }, { signal })),
  });
  // The form keeps the code of the programme, but indicators are asked for by its id. Until the
  // programmes are there this is undefined, which holds back the next load and keeps the Indicator
  // field disabled.
  const programme = programmes.data?.find(each => each.code === form.programCode);
  const indicators = useLoaded({
    choice: [programme?._id],
    when: programme !== undefined,
    load: async signal =>
      surveillanceIndicatorOf.list(
        await surveillanceApiClient.listIndicators({ programId: programme?._id, limit: 100 }, { signal }),
      ),
  });
  // The form keeps the indicator's id, while RuleEffect asks for cases by code. As long as none is
  // found, RuleEffect gets an empty code and loads nothing.
  const indicator = indicators.data?.find(each => each._id === form.indicatorId);
  // The country level has no entry here and falls back to an empty list; its field is a read-only
  // text instead of a choice.
  const places = useMemo(
    () =>
      ({ region: areas.regions, district: areas.districts, facility: facilityOptions })[
        form.geographyLevel
      ] ?? [],
    [areas, facilityOptions, form.geographyLevel],
  );
  // While the name of a place is not known, for instance before the areas are loaded, its code
  // stands in for it.
  const place =
    form.geographyLevel === 'country'
      ? countryName
      : (places.find(({ value }) => value === form.geographyCode)?.label ?? form.geographyCode);
  const couldNot = (failed: unknown, what: string) =>
    failed ? `The ${what} could not be loaded.` : undefined;

  // The order of the props matters: what follows the spread of draft.field wins over it. So the
  // own onChange of Programme and Level replaces the draft's, and clears the dependent field in
  // the same change; otherwise an indicator of another programme or a code of another level could
  // be saved. Empty texts become null because that is how Select knows that nothing is chosen.
  return (
    <FormDialog
      title={editRule ? 'Edit Rule' : 'New Rule'}
      size={1000}
      draft={draft}
      submit="Save rule"
      onClose={onClose}
    >
      <div className="sal-editor">
        <div className="sal-form">
          <Select
            label="Programme"
            placeholder="Choose"
            searchable
            allowDeselect={false}
            description={couldNot(programmes.error, 'programmes')}
            data={(programmes.data ?? []).map(({ code, name }) => ({ value: code, label: name || code }))}
            {...draft.field('programCode')}
            onChange={programCode => change({ programCode: programCode ?? '', indicatorId: '' })}
          />
          <Select
            label="Indicator"
            placeholder={programme ? 'Choose' : 'Choose a programme first'}
            searchable
            allowDeselect={false}
            disabled={!programme}
            description={couldNot(indicators.error, 'indicators')}
            data={(indicators.data ?? []).map(({ _id, name, code }) => ({ value: _id, label: name || code }))}
            {...draft.field('indicatorId')}
            value={form.indicatorId || null}
          />
          <Select
            label="Level"
            allowDeselect={false}
            data={levels.map(value => ({ value, label: capital(value) }))}
            {...draft.field('geographyLevel')}
            onChange={level => change({ geographyLevel: level ?? 'country', geographyCode: '' })}
          />
          {form.geographyLevel === 'country' ? (
            <TextInput label="Country" value={countryName} readOnly />
          ) : (
            <Select
              label={capital(form.geographyLevel)}
              placeholder="Choose"
              searchable
              limit={80}
              allowDeselect={false}
              data={places}
              {...draft.field('geographyCode')}
              value={form.geographyCode || null}
            />
          )}
          <h3>Raise an alert when a day has</h3>
          <SegmentedControl
            aria-label="Trigger"
            data={TRIGGERS}
            value={form.triggerType}
            onChange={triggerType => change({ triggerType })}
          />
          {form.triggerType === 'percent' ? (
            <NumberText aria-label="Threshold" unit="% above baseline" {...draft.field('thresholdPercent')} />
          ) : (
            <NumberText aria-label="Threshold" unit="cases a day" {...draft.field('thresholdValue')} />
          )}
          <NumberText label="Baseline" unit="days" {...draft.field('baselineWindowDays')} />
          <Select label="Severity" allowDeselect={false} data={severities} {...draft.field('severity')} />
          <Switch
            label={`Compare with the same season of the last ${form.seasonalWindowWeeks || 52} weeks`}
            {...draft.tick('useSeasonalAdjustment')}
          />
          <NumberText
            label="Season"
            unit="weeks"
            disabled={!form.useSeasonalAdjustment}
            {...draft.field('seasonalWindowWeeks')}
          />
          <Switch
            className="sal-wide"
            label="Suppress for a planned event"
            {...draft.tick('suppressionEnabled')}
          />
          {form.suppressionEnabled && (
            <>
              <DateInput label="From" max="" {...draft.field('suppressionStartDate')} />
              <DateInput label="To" max="" {...draft.field('suppressionEndDate')} />
              <TextInput label="Event" {...draft.field('plannedEventLabel')} />
              <TextInput label="Reason" {...draft.field('suppressionReason')} />
            </>
          )}
        </div>
        <RuleEffect
          form={form}
          indicatorCode={indicator?.code ?? ''}
          countryCode={countryCode}
          place={place}
        />
      </div>
    </FormDialog>
  );
}
