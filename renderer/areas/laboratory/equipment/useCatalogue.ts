/*
 * Keeps the equipment and tests of one chosen department and adds to them. The wish held in state
 * is matched against the loaded departments on each render, and the resulting id drives both the
 * equipment and the test load; neither runs while that id is empty. Additions first make sure that
 * the department exists on the server, then send the new entry under the id they got back.
 * Failures of the three add functions are rethrown with a text built for that kind of entry.
 */
import { useState } from 'react';
import { inOtherWords, statusOf } from '#core/http/ApiError';
import { asNumber, asText, type Fields, idOf } from '#core/kit/answers';
import { filterByFacility, getLaboratoryScope } from '#core/session/requestScope';
import { getFacilityId } from '#core/session/sessionStore';
import { useLoaded } from '#ui/data/useLoaded';
import { type CatalogTest, labCatalogService } from '../services/labCatalogService';
import { type LabEquipment, labEquipmentService } from '../services/labEquipmentService';
import { type LisDepartment, lisDepartmentsService } from '../services/lisDepartmentsService';
import { readPages } from '../shared/requests/readPages';
import {
  catalogueErrorText,
  departmentCode,
  equipmentCode,
  sameName,
  statusCodeOf,
  testCode,
  toCatalogueRow,
  toEquipmentRow,
} from './catalogueRules';

export interface Department {
  /** None until the server has it. */
  id: string;
  name: string;
}

/** What a laboratory usually has, for one that has not said yet. */
const USUAL = ['Haematology', 'Clinical Chemistry', 'Microbiology', 'Serology', 'Blood Bank'];

/**
 * The facility id is read at each call, so a later change of facility counts from the next load
 * on.
 */
const own = <Row extends object>(rows: readonly Row[]) => filterByFacility<Row>(rows, getFacilityId());

/**
 * Rows with neither id nor name are dropped. Of several rows whose names sameName holds equal, the
 * first stays, so a later duplicate's id can't be chosen.
 */
async function readDepartments(signal?: AbortSignal): Promise<Department[]> {
  const found = await lisDepartmentsService.getAll({ limit: 100, _noMerge: true }, signal);
  const departments = own<LisDepartment>(found)
    .map(each => ({ id: idOf(each), name: asText(each.name) }))
    .filter(({ id, name }) => id || name);
  return departments.filter(
    (each, place) => departments.findIndex(other => sameName(other.name, each.name)) === place,
  );
}

/**
 * A row that names no department passes the filter; a row is dropped just when it names a
 * different one.
 */
const isOf = (departmentId: string) => (row: Fields) => {
  const its = asText(row.departmentId) || idOf(row.department);
  return !its || its === departmentId;
};

export interface NewTest {
  name: string;
  code: string;
  /**
   * Typed text. What asNumber can't read counts as 0, and then no custom price is sent.
   */
  price: string;
  sampleType: string;
  tat: string;
}

export interface NewEquipment {
  name: string;
  code: string;
  manufacturer: string;
  status: string;
}

/** One department's instruments and tests, and what is added to them. */
export function useCatalogue(period: string) {
  // The starting wish has no id, so it is matched by name until a department is chosen or created.
  const [wanted, setWanted] = useState<Department>({ id: '', name: USUAL[0]! });
  const departments = useLoaded({ load: readDepartments, changes: ['lab-departments'] });
  const known = departments.data;
  // Three cases: departments from the server are listed as they are; an empty answer gives the
  // usual names with empty ids; before any answer the list is empty, so the usual names don't
  // flash up during the load.
  const listed = known?.length ? known : (known && USUAL.map(name => ({ id: '', name }))) || [];
  // Matching goes by id first, then by name. A wish with an id that isn't listed is kept as it is,
  // which covers a department just created while the list is still the old one. Otherwise the
  // first listed one is taken.
  const department =
    listed.find(({ id }) => id && id === wanted.id) ??
    listed.find(({ name }) => sameName(name, wanted.name)) ??
    (wanted.id ? wanted : listed[0]);
  // Empty means that the server has no such department yet. Both loads below wait for an id, and
  // ensureDepartment creates the department on this sign.
  const departmentId = department?.id ?? '';
  const scope = { ...getLaboratoryScope(), departmentId };

  const equipment = useLoaded({
    choice: [departmentId],
    view: [period],
    when: departmentId !== '',
    load: async signal => {
      // The grids only add figures to the equipment rows, so a failed one becomes undefined and
      // the list still appears. A failure of getAll does fail the load.
      const grid = (query: object) =>
        labEquipmentService.getBubbleGrid({ ...query, ...scope }, signal).catch(() => undefined);
      const [found, inPeriod, today] = await Promise.all([
        labEquipmentService.getAll({ ...scope, limit: 100, _noMerge: true }, { signal }),
        grid({ period: period.toLowerCase() }),
        grid({ period: 'daily', timeFilter: 'TODAY' }),
      ]);
      // Instruments that are down go last, since false sorts as 0 and true as 1; within each group
      // the order is by name.
      return own<LabEquipment>(found)
        .filter(isOf(departmentId))
        .map(each => toEquipmentRow(each, inPeriod, today, department?.name ?? ''))
        .sort((a, b) => Number(a.isDown) - Number(b.isDown) || a.name.localeCompare(b.name));
    },
    changes: ['lab-equipment', 'lab-results'],
  });
  const tests = useLoaded({
    choice: [departmentId],
    when: departmentId !== '',
    // Tests are read page by page, including unavailable ones, then narrowed to this facility and
    // department.
    load: async signal => {
      const { rows } = await readPages<CatalogTest>((page, limit) =>
        labCatalogService.getTests(
          { ...scope, limit, page, includeUnavailable: true, _noMerge: true },
          { signal },
        ),
      );
      return own<CatalogTest>(rows).filter(isOf(departmentId)).map(toCatalogueRow);
    },
    changes: ['lab-catalog', 'lab-tests'],
  });

  async function createDepartment(name: string): Promise<Department> {
    const body = { name, code: departmentCode(name), description: `${name} department`, status: 'active' };
    const made = await lisDepartmentsService.create(body);
    // An answer with an id is enough; the typed name fills in when the answer has none.
    if (idOf(made)) return { id: idOf(made), name: asText(made.name) || name };
    // The server only said yes.
    return (await readDepartments()).find(each => sameName(each.name, name)) ?? { id: '', name };
  }

  /** The chosen department as the server knows it; one that it does not have yet is created. */
  async function ensureDepartment(): Promise<string> {
    // A department that already has an id needs no request.
    if (departmentId) return departmentId;
    const name = department?.name.trim() ?? '';
    if (!name) return '';
    // The list on screen may be old, so the server is asked again before creating, to avoid a
    // second department of the same name. If that read fails, the list counts as empty and
    // creation is tried.
    const fresh = await readDepartments().catch(() => []);
    const found = fresh.find(each => each.id && sameName(each.name, name)) ?? (await createDepartment(name));
    // The new choice shows up at the next render; departmentId in the running call stays empty.
    // Callers must therefore use the returned id, which can still be empty if the server never
    // gave one.
    setWanted(found);
    return found.id;
  }

  async function addDepartment(typed: string): Promise<void> {
    const name = typed.trim();
    // Only a department with an id counts as present. Typing "Serology" while it is just a usual
    // name goes on to create it; if the server has it, it is merely chosen.
    const there = listed.find(each => each.id && sameName(each.name, name));
    if (there) return setWanted(there);
    try {
      setWanted(await createDepartment(name));
    } catch (error) {
      const attempt = {
        action: 'Failed to add department',
        entity: 'Department',
        code: departmentCode(name),
      };
      throw inOtherWords(error, catalogueErrorText(error, attempt));
    }
  }

  /** Another laboratory, or somebody here before, may have defined the same test. */
  async function defineTest(form: NewTest, code: string, hours: number): Promise<string> {
    const name = form.name.trim();
    try {
      const made = await labCatalogService.createMasterTest({
        testCode: code,
        testName: name,
        department: department?.name,
        sampleType: form.sampleType || 'blood',
        price: asNumber(form.price) ?? 0,
        turnaroundTimeHours: hours,
        fieldDefinitions: [{ fieldName: 'result', fieldType: 'text', label: name, required: true }],
      });
      // If the answer carries no id, the test is looked up by its code.
      return idOf(made) || (await definedTest(code));
    } catch (error) {
      // A conflict (409) with a definition found under the same code counts as success, and that
      // definition is used. Any other failure, or a conflict without a match, is thrown on.
      const there = statusOf(error) === 409 && (await definedTest(code));
      if (!there) throw error;
      return there;
    }
  }

  async function definedTest(code: string): Promise<string> {
    const { rows } = await readPages((page, limit) =>
      labCatalogService.getMasterTests({ isActive: true, page, limit }),
    );
    // Only the server's code is put in upper case here, so the code passed in must already be
    // upper case to match.
    return idOf(rows.find(test => asText(test.testCode).toUpperCase() === code));
  }

  // The order matters: the department must have an id, then the shared definition gives labTestId,
  // and createTest ties both together as this laboratory's offer. If the last step fails, the
  // definition remains, and another try can find it through the 409 path.
  async function addTest(form: NewTest): Promise<void> {
    const code = testCode(form.code, form.name);
    // A turnaround that can't be read as a number becomes 24 hours, both in the definition and in
    // the offer.
    const hours = asNumber(form.tat) ?? 24;
    const price = asNumber(form.price) ?? 0;
    try {
      const ownDepartment = await ensureDepartment();
      // Thrown inside the try, so this message also passes through catalogueErrorText before the
      // form gets it.
      if (!ownDepartment)
        throw new Error('Please add a department first — tests must belong to a department.');
      const labTestId = await defineTest(form, code, hours);
      if (!labTestId) throw new Error('The test was created, but the server did not say under which name');
      await labCatalogService.createTest({
        labTestId,
        departmentId: ownDepartment,
        isOffered: true,
        ...(price > 0 && { customPrice: price }),
        customTurnaroundHours: hours,
      });
    } catch (error) {
      throw inOtherWords(
        error,
        catalogueErrorText(error, { action: 'Failed to add test', entity: 'Test', code }),
      );
    }
  }

  async function addEquipment(form: NewEquipment): Promise<void> {
    const code = equipmentCode(form.code);
    const attempt = { action: 'Failed to add equipment', entity: 'Equipment', code };
    try {
      const ownDepartment = await ensureDepartment();
      if (!ownDepartment)
        throw new Error('Please add a department first — equipment must belong to a department.');
      // Code and manufacturer are left out when blank instead of being sent as empty text.
      await labEquipmentService.create({
        ...(code && { equipmentCode: code }),
        name: form.name.trim(),
        departmentId: ownDepartment,
        ...(form.manufacturer.trim() && { manufacturer: form.manufacturer.trim() }),
        status: statusCodeOf(form.status),
      });
    } catch (error) {
      throw inOtherWords(error, catalogueErrorText(error, attempt));
    }
  }

  return {
    departments,
    listed,
    department,
    // Names are compared exactly here, as they come from the list itself; an unknown name leaves
    // the choice as it was.
    choose: (name: string) => setWanted(listed.find(each => each.name === name) ?? wanted),
    equipment,
    tests,
    addDepartment,
    addTest,
    addEquipment,
    // An empty id matches no department, so when no name matches either, the choice falls back to
    // the first listed one.
    forget: () => setWanted({ id: '', name: '' }),
  };
}

export type Catalogue = ReturnType<typeof useCatalogue>;
