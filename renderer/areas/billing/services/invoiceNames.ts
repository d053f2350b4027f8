import { departmentsService } from '#areas/departments/services/departmentsService';
import { asText, idOf } from '#core/kit/answers';
import { listBillingDoctors } from './billingDoctors';
import type { InvoiceRecord } from './invoiceRecord';

const IS_IDENTIFIER = /^[0-9a-f-]{24,}$/i;

/** Some servers name the department by its record alone; in older invoices its name stands there. */
export async function withDepartments(
  invoices: readonly InvoiceRecord[],
  signal?: AbortSignal,
): Promise<InvoiceRecord[]> {
  if (invoices.every(each => each.departmentName || !each.departmentId)) return [...invoices];
  const known = await departmentsService.getAll({}, signal).catch(() => []);
  const names = new Map(known.map(each => [idOf(each), asText(each.name)]));
  const nameOf = (id: string) => names.get(id) ?? (IS_IDENTIFIER.test(id) ? '' : id);
  return invoices.map(each => ({
    ...each,
    departmentName: each.departmentName || nameOf(each.departmentId),
  }));
}

/** One invoice with the names of its department and doctor, for whoever reads or prints it. */
export async function withNames(invoice: InvoiceRecord, signal?: AbortSignal): Promise<InvoiceRecord> {
  const { doctorName, prescribingDoctorId } = invoice;
  const isNameless = !doctorName && prescribingDoctorId !== '';
  const [[named = invoice], doctors] = await Promise.all([
    withDepartments([invoice], signal),
    isNameless ? listBillingDoctors({}, signal).catch(() => []) : [],
  ]);
  const doctor = doctors.find(({ id }) => id === prescribingDoctorId);
  return doctor ? { ...named, doctorName: doctor.name } : named;
}
