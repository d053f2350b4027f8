/** One report of the catalogue. */
export interface ReportDefinition {
  id: string;
  title: string;
}
