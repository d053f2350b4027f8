/*
 * Builds the printable page of a patient's medical bill from a loosely shaped record. Several
 * names are accepted for the same fact, and amounts stored on the record win over calculated ones:
 * the total falls back on the sum of the lines, and the balance on the total less what was paid.
 * These figures and the table rows are prepared first and then put together as one page with
 * header, totals, signatures and footer.
 */
import { asNumber, asText, type Fields, firstOf, isRecord } from '#core/kit/answers';
import { minusMoney, roundMoney, sumMoney } from '#core/kit/cents';
import { timeNow } from '#core/kit/dates';
import {
  BLANK,
  escapePrintText,
  facilityOf,
  formatPrintDate,
  type PrintableDocumentOptions,
  partOf,
  personName,
  printedBirth,
  printFieldRow,
  printPage,
  section,
  signatures,
} from './printParts';

/**
 * This is markup already, so it is inserted as it stands and must not be escaped.
 */
const BAR = ' &nbsp;|&nbsp; ';
/**
 * The order must match the cells of each row below, and the row for an empty bill spans these five
 * columns.
 */
const HEADINGS = ['#', 'Description', 'Qty', 'Unit Price', 'Amount'];

/** The first that is not absent: zero is an amount. */
const present = (...values: unknown[]) => values.find(value => value !== null && value !== undefined);

/**
 * A stored amount wins, even when it is zero. Otherwise price times quantity counts: 12.50 × 3
 * gives 37.50. A missing price counts as nothing and a missing quantity as one.
 */
function amountOf(line: Fields): unknown {
  const product = (asNumber(line.unitPrice) ?? 0) * (asNumber(line.quantity) || 1);
  return present(line.amount, line.total) ?? product;
}

export function medicalBillHtml(record: Fields, _content: Fields, options: PrintableDocumentOptions): string {
  // The first of the two that is an array is used, even if it is empty; entries that are not
  // records are dropped.
  const lines = ([record.items, record.lineItems].find(Array.isArray) ?? []).filter(isRecord);
  const currency = asText(firstOf(record.currency, options.currency) ?? 'PGK');
  const money = (value: unknown) => escapePrintText(`${currency} ${roundMoney(value).toFixed(2)}`);
  // A stored total is taken without comparing it with the lines.
  const total = present(record.totalAmount, record.total) ?? sumMoney(lines.map(amountOf));
  const paid = present(record.paidAmount, record.amountPaid) ?? 0;
  // A stored balance of zero is kept. Without one, a total of 100 with 40 paid leaves 60.
  const balance = present(record.balance) ?? minusMoney(total, paid);
  const named = facilityOf(record);
  // A facility named on the record comes first, then the one from the options, then the blank.
  const facility = escapePrintText(named === BLANK ? (firstOf(options.facilityName) ?? BLANK) : named);
  const patient = partOf(record, 'patient');
  const number = escapePrintText(firstOf(record.invoiceNumber, record.number));
  const date = escapePrintText(formatPrintDate(firstOf(record.invoiceDate, record.createdAt)));

  // Lines are numbered from one after the filtering above, so the numbers have no gaps.
  const rows = lines.map(
    (line, place) =>
      `<tr><td>${place + 1}</td><td>${escapePrintText(firstOf(line.description, line.name, line.service))}</td>` +
      `<td class="middle">${escapePrintText(present(line.quantity) ?? 1)}</td>` +
      `<td class="money">${money(present(line.unitPrice, line.rate, line.amount))}</td>` +
      `<td class="money"><b>${money(amountOf(line))}</b></td></tr>`,
  );
  const headings = HEADINGS.map((heading, place) => {
    // The quantity is the third column, at place 2; the two columns after it hold money and share
    // the class of their cells.
    const look = place === 2 ? ' class="middle"' : place > 2 ? ' class="money"' : '';
    return `<th${look}>${heading}</th>`;
  });
  return printPage(
    `<header><h1>${facility}</h1><p class="facility">Patient Medical Bill</p>` +
      `<p>Invoice No: <b>${number}</b>${BAR}Date: ${date}</p></header>` +
      section(
        'Patient Details',
        printFieldRow('Patient Name', personName(patient)) +
          printFieldRow('Velto ID', firstOf(patient.veltoId, patient.patientId)) +
          printFieldRow('Date of Birth', printedBirth(patient)) +
          printFieldRow('Ward / Department', firstOf(record.ward, record.department)) +
          printFieldRow(
            'Admission Date',
            formatPrintDate(firstOf(record.admissionDate, record.encounterDate)),
          ),
      ) +
      section(
        'Itemised Charges',
        `<table class="bill"><thead><tr>${headings.join('')}</tr></thead><tbody>${
          rows.join('') || '<tr><td colspan="5">No line items</td></tr>'
        }</tbody></table>`,
      ) +
      `<div class="totals" data-keep-together><div><span>Subtotal:</span><span>${money(total)}</span></div>` +
      `<div><span>Amount Paid:</span><span>${money(paid)}</span></div>` +
      `<div class="due"><span>Balance Due:</span><span>${money(balance)}</span></div></div>` +
      signatures('Prepared By', 'Patient / Guardian Signature') +
      `<footer>This is a computer-generated document.${BAR}${facility}${BAR}Printed: ${formatPrintDate(timeNow())}</footer>`,
    { watermark: 'MEDICAL BILL', foot: [personName(patient), firstOf(record.invoiceNumber, record.number)] },
  );
}
