/*
 * Keeps the surveillance programmes and their indicators: lists them, adds and changes them, and
 * guards what else refers to them. An indicator holds both the id and the code of its programme,
 * so handlers that touch either side have to keep the two in step. Changes pass through forCountry
 * and carry the deciding roles, while the reading handlers do not. Codes are checked before a row
 * is added, and references are checked before an indicator is removed.
 */
import { SURVEILLANCE_RIGHTS } from '#areas/surveillance/services/ministryRoles';
import { answer, refuse } from '#servers/kit/answers';
import { paged } from '#servers/kit/query';
import { type Call, checkRequired } from '#servers/kit/routes';
import { type Sample, sampleId } from '#servers/kit/sample';
import type { AlertRuleRow } from '#servers/sample/surveillance/alertRules';
import type { MappingRow } from '#servers/sample/surveillance/mappings';
import { PROGRAMMES } from '#servers/sample/surveillance/programmes';
import { tableOfCountry } from '#servers/shared/surveillance/ofCountry';
import {
  indicatorsOf,
  indicatorTable,
  type ProgrammeRow,
  programmesOf,
  programmeTable,
} from '#servers/shared/surveillance/programmes';
import { logAct, surveillance } from '#servers/shared/surveillance/routes';
import { countryOf, facilitiesOf, forCountry } from '#servers/shared/surveillance/scope';

const rules = { roles: SURVEILLANCE_RIGHTS.decide };
/**
 * Both samples derive the id here, which is what makes an indicator's programId match its
 * programme.
 */
const idOfProgramme = (code: string) => sampleId('surveillance programme', code);
/**
 * A programme not listed here is weekly. Its indicators know just two values: monthly where the
 * programme is monthly, daily otherwise, so COMMUNICABLE with daily_weekly has daily indicators.
 */
const FREQUENCIES: Record<string, string> = { COMMUNICABLE: 'daily_weekly', NCD: 'monthly', MCH: 'monthly' };

/**
 * The nested indicators are taken out, since they become rows of a table of their own.
 */
const programmes = (sample: Sample) =>
  PROGRAMMES.map(({ indicators: _own, ...programme }, at) => ({
    _id: idOfProgramme(programme.code),
    ...programme,
    reportingFrequency: FREQUENCIES[programme.code] ?? 'weekly',
    status: 'active',
    createdAt: sample.time(-400 + at, 9),
    updatedAt: sample.time(-30 - at * 7, 14, 20),
  }));

/**
 * Flattens the indicators of all programmes into one list. The baseline is stored as text: a rate
 * of 0.05 gives "15".
 */
const indicators = () =>
  PROGRAMMES.flatMap(programme =>
    programme.indicators.map(({ code, name, rate }) => ({
      _id: sampleId('surveillance indicator', code),
      programId: idOfProgramme(programme.code),
      programCode: programme.code,
      code,
      name,
      type: 'Count',
      unit: 'Cases/day',
      frequency: FREQUENCIES[programme.code] === 'monthly' ? 'monthly' : 'daily',
      baseline: String(Math.round(rate * 300)),
      numeratorDefinition: `People with ${name.toLowerCase()} whom a facility has reported`,
      status: 'active',
    })),
  );

/** Nobody gives a code away twice: events would count for two. */
function checkCode(rows: readonly { _id: string; code: string }[], code: unknown, own?: string): void {
  // Case does not tell codes apart, so tb clashes with TB. An update passes its own id, or a row
  // that keeps its code would clash with itself.
  const taken = rows.find(row => row._id !== own && row.code.toLowerCase() === String(code).toLowerCase());
  if (taken) refuse(409, `The code ${taken.code} is in use already`, { code: 'DUPLICATE' });
}

/** The programmes and what they measure. */
export default surveillance((serve, server) => {
  server.sample('programmes', programmes);
  server.sample('indicators', indicators);

  // Adds two counts that are worked out at each request and not stored. The facilities counted are
  // hospitals and clinics whose reportedUntil is -1 or later; the programme plays no part in that
  // number.
  const shown = (call: Call, programme: ProgrammeRow & { _id: string }) => ({
    ...programme,
    indicatorCount: indicatorsOf(call).filter(each => each.programId === programme._id).length,
    facilitiesReporting: facilitiesOf(call, {}).filter(
      each => each.reportedUntil >= -1 && ['hospital', 'clinic'].includes(each.facilityType),
    ).length,
  });

  serve('getProgrammes', call => paged(programmesOf(call), call.query, { show: row => shown(call, row) }));
  serve('getProgramme', call => {
    const { id } = call.params;
    // Either the id or the code finds a programme; the code has to match exactly, case included.
    const found = programmesOf(call).find(each => each._id === id || each.code === id);
    return found ? shown(call, found) : refuse(404, 'There is no such programme');
  });
  serve(
    'createProgramme',
    forCountry(call => {
      checkRequired(call.body, ['name', 'code']);
      // A name made of blanks alone is refused too. All checks come before the log entry, so a
      // refused programme leaves none.
      if (!String(call.body.name).trim()) refuse(400, 'name should not be empty');
      checkCode(programmesOf(call), call.body.code);
      logAct(call, 'PROGRAMME_CREATED', { module: 'Surveillance' });
      return programmeTable(call).add(call.body);
    }),
    rules,
  );
  serve(
    'updateProgramme',
    forCountry(call => {
      checkCode(programmesOf(call), call.body.code, call.params.id);
      logAct(call, 'PROGRAMME_UPDATED', { module: 'Surveillance', resourceId: call.params.id });
      // Its indicators go along; the events that were sent so far carry the former code.
      const programCode = call.body.code;
      // programCode on an indicator is a copy, and listIndicators filters by it. Without this loop
      // a renamed programme would lose its indicators there. A body without a code leaves them
      // alone.
      for (const each of indicatorsOf(call).filter(own => own.programId === call.params.id))
        if (programCode) indicatorTable(call).update(each._id, { programCode });
      return shown(call, programmeTable(call).update(call.params.id, call.body));
    }),
    rules,
  );
  serve(
    'deactivateProgramme',
    forCountry(call => {
      logAct(call, 'PROGRAMME_DEACTIVATED', { module: 'Surveillance', resourceId: call.params.id });
      // The row stays, so its indicators still have a programme and a report template that names
      // it can still show it.
      programmeTable(call).update(call.params.id, { status: 'inactive' });
      return answer({ success: true });
    }),
    rules,
  );

  serve('listIndicators', call => {
    const { programId, programCode } = call.query;
    // Both filters must hold when both are given; a missing one lets every row through.
    const rows = indicatorsOf(call).filter(
      each =>
        (!programId || each.programId === programId) && (!programCode || each.programCode === programCode),
    );
    return paged(rows, call.query);
  });
  serve(
    'createIndicator',
    forCountry(call => {
      checkRequired(call.body, ['programId', 'name', 'code', 'unit', 'numeratorDefinition']);
      const { _id, code } = programmeTable(call).need(call.body.programId);
      checkCode(indicatorsOf(call), call.body.code);
      // type and status are defaults that the body may replace. programId and programCode come
      // last, so they are taken from the programme found and not from the body.
      return indicatorTable(call).add({
        type: 'Count',
        status: 'active',
        ...call.body,
        programId: _id,
        programCode: code,
      });
    }),
    rules,
  );
  serve(
    'updateIndicator',
    forCountry(call => {
      // A code or programme in the body is dropped without an error. Events and diagnosis mappings
      // refer to an indicator by its code, and a new one would cut them off.
      const { code: _fixed, programId: _kept, ...changes } = call.body;
      return indicatorTable(call).update(call.params.id, changes);
    }),
    rules,
  );
  serve(
    'deleteIndicator',
    forCountry(call => {
      const table = indicatorTable(call);
      const { _id, code } = table.need(call.params.id);
      // Alert rules hold the indicator's id. Only those of the country at hand count, so a rule of
      // another country does not block the removal.
      const watching = call
        .table<AlertRuleRow>('alert-rules')
        .by('indicatorId', _id)
        .filter(rule => rule.countryCode === countryOf(call)).length;
      if (watching > 0)
        refuse(409, `${watching} alert ${watching === 1 ? 'rule watches' : 'rules watch'} this indicator`, {
          code: 'INDICATOR_IN_USE',
        });
      // Mappings hold the code and not the id, hence the second look-up. The refusal names the
      // diagnoses, so the user knows which to detach first.
      const mapped = tableOfCountry<MappingRow>(call, 'syndrome-mappings')
        .all()
        .filter(each => each.indicatorCode === code);
      if (mapped.length > 0)
        refuse(409, `Diagnoses count for this indicator: ${mapped.map(each => each.icd10Code).join(', ')}`, {
          code: 'INDICATOR_IN_USE',
        });
      // Reached only when no rule and no mapping of this country refers to the indicator.
      table.remove(_id);
      return answer({ success: true });
    }),
    rules,
  );
});
