/**
 * The look of every printed certificate and bill: an A4 sheet, a double rule around it, black on white. The
 * frame closes on each sheet, and rows, headings and signatures are never parted.
 */
export const PRINT_STYLE = `
@page{size:A4;margin:0}
*{box-sizing:border-box}
body{margin:0;background:#fff;color:#1e293b;font:10.5pt/1.4 Gelasio,Georgia,serif;print-color-adjust:exact;-webkit-print-color-adjust:exact}
.cert-page,.dc-page{width:210mm;min-height:297mm;padding:7mm;background:#fff;-webkit-box-decoration-break:clone;box-decoration-break:clone}
.frame{position:relative;z-index:0;min-height:283mm;padding:7mm 9mm;border:5px double #334155;-webkit-box-decoration-break:clone;box-decoration-break:clone}
.watermark{position:absolute;z-index:-1;top:140mm;left:50%;transform:translate(-50%,-50%) rotate(-30deg);color:rgb(0 0 0 / 4%);font-weight:700;line-height:1;text-transform:uppercase;white-space:nowrap;pointer-events:none}
header{padding-bottom:4mm;border-bottom:1px solid #94a3b8;text-align:center}
header p{margin:1mm 0 0}
.facility{font-size:12pt}
h1{margin:2mm 0 0;font-size:18pt;font-weight:600;letter-spacing:.14em;line-height:1.25;text-transform:uppercase}
h2{margin:6mm 0 2mm;padding-bottom:1mm;border-bottom:1px solid #cbd5e1;font-size:10pt;letter-spacing:.08em;text-transform:uppercase;break-after:avoid}
.badge{display:inline-block;margin-top:2mm;padding:.6mm 3mm;border:1px solid #475569;border-radius:2mm;color:#334155;font-size:8.5pt;letter-spacing:.1em;text-transform:uppercase}
.columns{display:grid;grid-template-columns:1fr 1fr;gap:0 8mm}
.row{display:grid;grid-template-columns:minmax(max-content,2fr) 3fr;gap:3mm;padding:.9mm 0;break-inside:avoid}
.row span{color:#475569;white-space:nowrap}
.row b{overflow-wrap:anywhere}
table{width:100%;border-collapse:collapse;font-size:9.5pt}
th,td{padding:1.5mm 2mm;border:1px solid #cbd5e1;overflow-wrap:break-word;text-align:left;vertical-align:top}
th{background:#f1f5f9;font-weight:600}
tr,.signatures,.totals{break-inside:avoid}
.role{display:inline-block;margin-left:1mm;padding:0 1.6mm;border-radius:3mm;font-size:8pt}
.notes{min-height:20mm;padding:2.5mm;border:1px dashed #94a3b8;color:#475569;white-space:pre-line}
.signatures{display:flex;gap:12mm;padding-top:13mm}
.signatures div{flex:1;padding-top:1.5mm;border-top:1px solid #475569;color:#475569;font-size:8.5pt;text-align:center}
footer{margin-top:7mm;padding-top:2mm;border-top:1px solid #e2e8f0;color:#64748b;font-size:8pt;text-align:center;break-inside:avoid}
.doses{font-size:9pt}
.doses th,.doses .day{white-space:nowrap}
.bill th{font-size:8pt;letter-spacing:.05em;text-transform:uppercase}
.bill .middle{text-align:center}
.bill .money{text-align:right;white-space:nowrap;font-variant-numeric:tabular-nums}
.totals{width:80mm;margin:4mm 0 0 auto}
.totals div{display:flex;justify-content:space-between;gap:6mm;padding:1mm 2mm;font-variant-numeric:tabular-nums}
.totals .due{margin-top:1mm;border-top:1.5px solid #334155;font-size:12.5pt;font-weight:700}
.one-sheet .frame{display:flex;flex-direction:column}
.one-sheet .signatures{margin-top:auto}
.cert-page.roomy{font-size:11.5pt}
.cert-page.roomy header{padding-bottom:7mm}
.cert-page.roomy h1{margin-top:4mm;font-size:22pt}
.cert-page.roomy h2{margin-top:9mm;font-size:11pt}
.cert-page.roomy .row{padding:1.4mm 0}
.cert-page.full{font-size:9.8pt;line-height:1.3}
.cert-page.full h2{margin:4mm 0 1.5mm}
.cert-page.full .row{padding:.6mm 0}
.dc-page{font-size:9.5pt;line-height:1.28}
.dc-page .frame{padding:6mm 9mm}
.dc-page .row{padding:.6mm 0}
.dc-page td{padding:1.1mm 2mm}
.dc-page header{padding-bottom:3mm}
.dc-page .columns{padding-bottom:1.5mm}
.dc-page .signatures{padding-top:12mm}
.dc-page footer{margin-top:4mm}
.dc-page h1{font-size:15pt;letter-spacing:.1em}
.dc-page h2{margin:3.4mm 0 1.2mm;padding:1mm 2.5mm;border:0;background:#334155;color:#fff;font-size:9pt}
.dc-page .standard{color:#475569;font-size:8pt;letter-spacing:.08em;text-transform:uppercase}
.dc-page .note{margin:1.5mm 0 1mm;color:#475569;font-size:8.8pt;font-style:italic}
.dc-page .cause{width:30%;color:#64748b;font-size:8.5pt}
.dc-page .code{float:right;margin-left:3mm;font:8pt ui-monospace,Consolas,monospace}
.dc-page .other{padding:1.5mm 2mm;border:1px solid #cbd5e1;white-space:pre-line}
.dc-page.full{font-size:8.8pt;line-height:1.22}
.dc-page.full .row{padding:.35mm 0}
.dc-page.full h2{margin:2.4mm 0 1mm}
.dc-page.full td{padding:.8mm 2mm;font-size:8.8pt}
.one-sheet.dense{font-size:8.2pt;line-height:1.18}
.one-sheet.dense .frame{padding:5mm 9mm}
.one-sheet.dense h2{margin:2mm 0 .8mm}
.one-sheet.dense .row{padding:.25mm 0}
.one-sheet.dense td{padding:.6mm 2mm;font-size:8.2pt}
.one-sheet.dense .note{margin:.8mm 0 .5mm;font-size:8.2pt}
.one-sheet.dense .signatures{padding-top:9mm}
.dc-page .manner{padding:.4mm 2.4mm;border:1px solid #94a3b8;border-radius:1mm;background:#f1f5f9}
`;
