/*
 * Lets a facility choose its classification, level, birth registration and partners, and shows
 * which departments follow from that. The choices live in the form of the step; the schemes and
 * the preview are loaded here. Each choice that bears on departments is part of the preview's
 * view, and the resulting summary supplies both the primary department options and the list at the
 * foot.
 */
import { Select, Stack, Switch } from '@mantine/core';
import { useLoaded } from '#ui/data/useLoaded';
import { RecordSearch } from '#ui/inputs/RecordSearch';
import { countryCodeOf } from './countries';
import { DepartmentSummary } from './DepartmentSummary';
import { previewDepartmentCatalog, summariseDepartmentPreview } from './departmentPreview';
import type { FacilityInfoValues } from './facilityRules';
import { findLaboratories, findPharmacies, type LevelScheme, listLevelSchemes } from './setupLookups';
import type { StepFields } from './useStepForm';

/**
 * Labels the scheme option whose value is '', and fills the level select as long as no scheme is
 * chosen.
 */
const NOT_SPECIFIED = 'Not specified';

/**
 * Shared by the pharmacy and laboratory searches. Their id and name are stored and emptied
 * together, so the name of a chosen partner can be shown from the form alone.
 */
const partnerField = {
  size: 'md',
  placeholder: 'Search by name (optional)',
  itemKey: ({ id }: { id: string }) => id,
  itemName: ({ name }: { name: string }) => name,
} as const;

/** Schemes of the facility's country, and those that hold everywhere. */
const schemesFor = (schemes: LevelScheme[], country: string) =>
  schemes.filter(({ countryCode }) => !countryCode || !country || countryCode === countryCodeOf(country));

/** The second page of the facility step: what it offers, and the departments that this gives it. */
export function FacilityServices({ form }: { form: StepFields<FacilityInfoValues> }) {
  const { values, field, change } = form;
  // The form writes "nothing chosen" as '', while the clearable selects want null. Both directions
  // are therefore converted: '' || null on the way in, and ?? '' on the way out.
  const { facilityType, levelScheme, serviceLevel, hasBirthManagement, primaryDepartmentCode } = values;
  // A failure here does not block the page: the select then says that the level can be set later,
  // and keeps its one empty option.
  const schemes = useLoaded({ load: listLevelSchemes });
  // Until the schemes arrive this is an empty list. With no country chosen every scheme is
  // offered; with one, those of other countries drop out.
  const offered = schemesFor(schemes.data ?? [], values.country);
  // A scheme that is '' or not among those offered has no levels. Changing the scheme also empties
  // serviceLevel, because a level value means something only within its own scheme.
  const levels = offered.find(({ schemeCode }) => schemeCode === levelScheme)?.levels ?? [];

  // What the preview depends on. A field added here also joins the view below, as that is taken
  // from the values of this object.
  const choice = {
    organizationType: facilityType,
    levelScheme,
    serviceLevel,
    hasBirthManagement,
    primaryDepartmentCode,
  };
  // The object above is new on every render, so its plain values are given as the view; they stay
  // equal until somebody changes a choice.
  const preview = useLoaded({
    view: Object.values(choice),
    // The signal is passed on so that a request can be cancelled when its answer is no longer
    // wanted.
    load: signal => previewDepartmentCatalog(choice, { signal }),
  });
  // The primary department is itself part of the choice, so picking one changes the view from
  // which this summary comes. The select for it appears for clinics alone, and just when there are
  // options.
  const summary = summariseDepartmentPreview(preview.data);

  return (
    <Stack gap="sm">
      <div className="setup-two">
        <Select
          size="md"
          label="Classification scheme"
          allowDeselect={false}
          inputWrapperOrder={['label', 'input', 'description', 'error']}
          description={
            schemes.error ? 'The schemes could not be loaded; the level can be set later.' : undefined
          }
          data={[
            { value: '', label: NOT_SPECIFIED },
            ...offered.map(({ schemeCode, name }) => ({ value: schemeCode, label: name })),
          ]}
          {...field('levelScheme')}
          onChange={scheme => change({ levelScheme: scheme ?? '', serviceLevel: '' })}
        />
        <Select
          size="md"
          label="Level"
          clearable
          placeholder={levelScheme ? 'Choose a level' : NOT_SPECIFIED}
          disabled={!levelScheme}
          data={levels.map(({ levelValue, levelCode, label }) => ({
            value: String(levelValue),
            label: levelCode ? `${levelCode} · ${label}` : label,
          }))}
          {...field('serviceLevel')}
          value={serviceLevel || null}
          onChange={level => change({ serviceLevel: level ?? '' })}
        />
      </div>
      {facilityType === 'clinic' && summary.primaryOptions.length > 0 && (
        <Select
          size="md"
          label="Primary department"
          placeholder="Optional"
          clearable
          data={summary.primaryOptions.map(({ code, name }) => ({ value: code, label: name }))}
          {...field('primaryDepartmentCode')}
          value={primaryDepartmentCode || null}
          onChange={code => change({ primaryDepartmentCode: code ?? '' })}
        />
      )}
      <Switch label="Births are registered here" {...field('hasBirthManagement', { type: 'checkbox' })} />
      <div className="setup-two">
        <RecordSearch
          {...partnerField}
          label="Linked pharmacy"
          what="pharmacies"
          search={findPharmacies}
          value={
            values.linkedPharmacyId ? { id: values.linkedPharmacyId, name: values.linkedPharmacyName } : null
          }
          onChange={found =>
            change({ linkedPharmacyId: found?.id ?? '', linkedPharmacyName: found?.name ?? '' })
          }
        />
        <RecordSearch
          {...partnerField}
          label="Linked laboratory"
          what="laboratories"
          search={findLaboratories}
          value={
            values.linkedLaboratoryId
              ? { id: values.linkedLaboratoryId, name: values.linkedLaboratoryName }
              : null
          }
          onChange={found =>
            change({ linkedLaboratoryId: found?.id ?? '', linkedLaboratoryName: found?.name ?? '' })
          }
        />
      </div>
      <DepartmentSummary {...summary} />
    </Stack>
  );
}
