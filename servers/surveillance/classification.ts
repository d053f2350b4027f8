/*
 * Keeps the table that says which ICD-10 code counts for which programme, and the list of
 * diagnoses that matched nothing. A code without a mapping is itself a row, with the status
 * unmapped, so creating a mapping clears such rows away while deleting or recoding one puts such a
 * row back. The changes to mappings are wrapped in forCountry and work on the table that
 * tableOfCountry gives for the call. Unmatched diagnoses are limited by the facilities in reach
 * instead, and resolving one writes only to its own row.
 */
import { SURVEILLANCE_RIGHTS } from '#areas/surveillance/services/ministryRoles';
import { answer, refuse } from '#servers/kit/answers';
import { paged } from '#servers/kit/query';
import type { Call } from '#servers/kit/routes';
import {
  type MappingRow,
  mappings,
  type UnmatchedRow,
  unmatched,
} from '#servers/sample/surveillance/mappings';
import { tableOfCountry } from '#servers/shared/surveillance/ofCountry';
import { logAct, surveillance } from '#servers/shared/surveillance/routes';
import { facilitiesOf, forCountry } from '#servers/shared/surveillance/scope';

/**
 * Goes with the four routes that change something; the lists and the figures are served without
 * it.
 */
const rules = { roles: SURVEILLANCE_RIGHTS.decide };
/**
 * Brings codes to one spelling before they are compared or stored: ' a90 ' becomes 'A90', and a
 * missing value becomes '', which the callers read as no code given.
 */
const codeOf = (value: unknown) =>
  String(value ?? '')
    .trim()
    .toUpperCase();

/** Which diagnosis counts for which programme. */
export default surveillance((serve, server) => {
  server.sample('syndrome-mappings', mappings);
  server.sample('unmatched-diagnoses', unmatched);
  const tableOf = (call: Call) => tableOfCountry<MappingRow>(call, 'syndrome-mappings');
  const mappingsOf = (call: Call, icd10Code: string) =>
    tableOf(call)
      .all()
      .filter(each => each.icd10Code === icd10Code);

  serve('listSyndromeMappings', call => {
    const { status, syndromeCategory, icd10Code, search = '' } = call.query;
    const typed = search.trim().toLowerCase();
    // A filter that is not given lets every row through, and so does an empty search, since each
    // text includes ''. The search looks at code and description together.
    const rows = tableOf(call)
      .all()
      .filter(
        each =>
          (!status || each.status === status) &&
          (!syndromeCategory || each.syndromeCategory === syndromeCategory) &&
          (!icd10Code || each.icd10Code === codeOf(icd10Code)) &&
          `${each.icd10Code} ${each.description ?? ''}`.toLowerCase().includes(typed),
      )
      .sort((a, b) => a.icd10Code.localeCompare(b.icd10Code));
    return paged(rows, call.query, { limit: 25 });
  });
  serve('getSyndromeMappingStats', call => {
    const rows = tableOf(call).all();
    const count = (status: string) => rows.filter(each => each.status === status).length;
    // Rows with a status other than these three appear in the total alone, so the parts need not
    // add up to it.
    return {
      totalIcd10Codes: rows.length,
      activeSyndromes: count('active'),
      pendingReview: count('under_review'),
      unmappedCodes: count('unmapped'),
    };
  });
  serve(
    'createSyndromeMapping',
    forCountry(call => {
      const icd10Code = codeOf(call.body.icd10Code);
      if (!icd10Code) refuse(400, 'icd10Code should not be empty');
      if (!call.body.programCode || !call.body.indicatorCode)
        refuse(400, 'Choose the programme and the indicator for which this code counts');
      // Only rows with the status unmapped may give way. If A90 is there as unmapped, that row is
      // removed and the new one takes its place; if it is there as active, the request ends with
      // 409 before anything has changed.
      const known = mappingsOf(call, icd10Code);
      if (known.some(each => each.status !== 'unmapped'))
        refuse(409, `${icd10Code} has a mapping already`, { code: 'DUPLICATE' });
      for (const each of known) tableOf(call).remove(each._id);
      logAct(call, 'MAPPING_CREATED', { module: 'Data Quality', resourceType: 'SyndromeMapping' });
      return answer({ success: true, data: tableOf(call).add({ ...call.body, icd10Code }) }, 201);
    }),
    rules,
  );
  serve(
    'updateSyndromeMapping',
    forCountry(call => {
      // The former code and description are taken out before any change, because the unmapped row
      // added below is built from them.
      const { _id, icd10Code: former, description } = tableOf(call).need(call.params.id);
      const icd10Code = codeOf(call.body.icd10Code);
      // An update without a code, or with the one it has already, skips all of this. Otherwise the
      // new code must be free, by the same rule as on creation.
      if (icd10Code && icd10Code !== former) {
        const others = mappingsOf(call, icd10Code);
        if (others.some(each => each.status !== 'unmapped'))
          refuse(409, `${icd10Code} has a mapping already`, { code: 'DUPLICATE' });
        for (const each of others) tableOf(call).remove(each._id);
        // Facilities go on sending the former code.
        tableOf(call).add({ icd10Code: former, description, status: 'unmapped' });
      }
      logAct(call, 'MAPPING_UPDATED', { module: 'Data Quality', resourceId: _id });
      // The spelling from codeOf replaces that of the body. When no code came, the spread adds
      // nothing.
      return tableOf(call).update(_id, { ...call.body, ...(icd10Code && { icd10Code }) });
    }),
    rules,
  );
  serve(
    'deleteSyndromeMapping',
    forCountry(call => {
      const { _id, icd10Code, description } = tableOf(call).need(call.params.id);
      // Remove first, then add: the code stays listed and counts as unmapped in the figures.
      tableOf(call).remove(_id);
      // Facilities go on sending the code.
      tableOf(call).add({ icd10Code, description, status: 'unmapped' });
      logAct(call, 'MAPPING_DELETED', { module: 'Data Quality', resourceId: _id });
      return answer({ success: true });
    }),
    rules,
  );

  const unmatchedOf = (call: Call) => {
    const places = new Set(facilitiesOf(call, {}).map(each => each._id));
    return call
      .table<UnmatchedRow>('unmatched-diagnoses')
      .all()
      .filter(each => places.has(each.facilityId));
  };
  serve('listUnmatchedDiagnoses', call => {
    const { isReviewed } = call.query;
    // Query values are text, so the flag is turned into 'true' or 'false' for the comparison.
    const rows = unmatchedOf(call)
      .filter(each => !isReviewed || String(each.isReviewed) === isReviewed)
      .sort((a, b) => b.occurrenceCount - a.occurrenceCount);
    return paged(rows, call.query);
  });
  serve(
    'resolveUnmatchedDiagnosis',
    call => {
      const resolvedIcd10Code = codeOf(call.body.resolvedIcd10Code);
      // One letter and two digits, then perhaps a dot with one to four more characters: A90 and
      // A09.12 pass, A9 and A90. do not.
      if (!/^[A-Z]\d\d(\.\w{1,4})?$/.test(resolvedIcd10Code)) refuse(400, 'This is not an ICD-10 code');
      // Looking only among the rows in reach gives a diagnosis of another area the same 404 as one
      // that does not exist.
      const { isReviewed, resolvedIcd10Code: given } =
        unmatchedOf(call).find(each => each._id === call.params.id) ??
        refuse(404, 'There is no such diagnosis in your area');
      // Sending the same code a second time is no conflict; only a different code for a reviewed
      // diagnosis is refused.
      if (isReviewed && given !== resolvedIcd10Code)
        refuse(409, `A colleague has given it the code ${given} already`, { code: 'ALREADY_DONE' });
      logAct(call, 'DIAGNOSIS_RESOLVED', { module: 'Data Quality', resourceId: call.params.id });
      return call
        .table<UnmatchedRow>('unmatched-diagnoses')
        .update(call.params.id, { isReviewed: true, resolvedIcd10Code });
    },
    rules,
  );
});
