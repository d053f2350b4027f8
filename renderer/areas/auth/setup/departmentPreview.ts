/*
 * Fetches which departments a planned facility would get and shapes the answer for display. The
 * choices become a query string, the answer is checked just enough to be used, and the summary
 * sorts departments by how they would be provisioned. Failure travels as null from the request
 * into the summary, which turns it into empty lists, so a caller can pass the result straight on.
 */
import { API_BASE_URL } from '#core/config/settings';
import { exchange } from '#core/http/exchange';
import { recordOf } from '#core/kit/answers';

interface PreviewedDepartment {
  code: string;
  name: string;
  provisionAs: 'enabled' | 'disabled';
}

/** The departments that a new facility would get. */
export interface DepartmentCatalogPreview {
  departments: PreviewedDepartment[];
  /** Codes of the departments that a clinic may have as its main one. */
  primaryCandidates?: string[];
  warnings?: string[];
}

export interface PreviewChoice {
  organizationType?: string;
  levelScheme?: string;
  serviceLevel?: string | number | null;
  hasBirthManagement?: boolean;
  primaryDepartmentCode?: string;
}

function queryOf(choice: PreviewChoice): URLSearchParams {
  const { organizationType, levelScheme, serviceLevel, hasBirthManagement, primaryDepartmentCode } = choice;
  // The || also replaces an empty string, so an unchosen type is previewed as a hospital.
  const query = new URLSearchParams({ organizationType: organizationType || 'hospital' });
  // A level of 0 becomes "0", which still counts as chosen below; null and undefined become an
  // empty string.
  const level = String(serviceLevel ?? '');
  // Scheme and level go together or not at all, since a level has its meaning within its scheme.
  if (levelScheme && level) {
    query.set('levelScheme', levelScheme);
    query.set('serviceLevel', level);
  }
  // Testing the type rather than the truth lets false be sent as "false"; undefined leaves the
  // parameter out.
  if (typeof hasBirthManagement === 'boolean') query.set('hasBirthManagement', String(hasBirthManagement));
  if (primaryDepartmentCode) query.set('primaryDepartmentCode', primaryDepartmentCode);
  return query;
}

/** Asks before anybody is signed in. It only helps to choose, so null stands for every failure. */
export async function previewDepartmentCatalog(
  choice: PreviewChoice,
  { signal }: { signal?: AbortSignal } = {},
): Promise<DepartmentCatalogPreview | null> {
  const address = `${API_BASE_URL}/department-catalog/preview?${queryOf(choice)}`;
  const answer = await exchange(address, {}, { signal }).catch(() => undefined);
  const preview = answer?.ok ? recordOf<DepartmentCatalogPreview>(answer.body) : undefined;
  // The departments must be a list because the summary filters it; the two optional lists get
  // their defaults there.
  return preview && Array.isArray(preview.departments) ? preview : null;
}

/** The preview as the step shows it. */
export function summariseDepartmentPreview(preview: DepartmentCatalogPreview | null | undefined) {
  const { departments = [], primaryCandidates = [], warnings = [] } = preview ?? {};
  const named = (as: string) => departments.filter(each => each.provisionAs === as).map(({ name }) => name);
  return {
    enabled: named('enabled'),
    disabled: named('disabled'),
    primaryOptions: primaryCandidates.map(code => ({
      code,
      name: departments.find(each => each.code === code)?.name ?? code,
    })),
    warnings,
  };
}
