import type { LocaleCode } from '../../src/app/domain/locales.ts';
import { truncate } from '../../src/app/domain/short-texts.ts';
import { escapeHtml } from '../base/html.ts';
import type { MailContent } from './template.ts';

/** Maximum length of the preview that an inbox shows next to the subject. */
const PREVIEW_LENGTH = 140;

/**
 * Renders an email as plain text and as HTML that email clients support: tables and inline styles only.
 * Outlook's old engine ignores `max-width` and the padding of links, so it gets its own markup (`mso`).
 */
export function renderMail(
  { subject, lines, action }: MailContent,
  { webOrigin, locale, end }: { webOrigin: string; locale: LocaleCode; end?: MailContent['action'] },
): { text: string; html: string } {
  const linkTo = (path: string) => {
    const link = new URL(path, webOrigin);
    // On another device, the link would otherwise open in Italian.
    if (locale !== 'it') link.searchParams.set('lang', locale);
    return link.href;
  };
  const link = linkTo(action.path);
  const small = end ? [`${end.label}\n${linkTo(end.path)}`] : [];
  const text = [...lines, `${action.label}\n${link}`, ...small, `Vellora · ${webOrigin}`].join('\n\n');
  const paragraphs = lines.map((line) => {
    const inner = escapeHtml(line).replaceAll('\n', '<br>');
    return `<p style="margin:0 0 14px;font-size:15px;line-height:1.55;color:#ded6c4">${inner}</p>`;
  });
  const endLink = end
    ? ` · <a href="${escapeHtml(linkTo(end.path))}" style="color:#96928a">${escapeHtml(end.label)}</a>`
    : '';
  // Without a preview text, the inbox would repeat the subject.
  const preview = truncate(lines.join(' '), PREVIEW_LENGTH);
  const html = `<!doctype html>
<html lang="${locale}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<meta name="color-scheme" content="dark">
<title>${escapeHtml(subject)}</title>
</head>
<body style="margin:0;background:#090a08;font-family:Archivo,'Segoe UI',Roboto,Helvetica,Arial,sans-serif">
<div style="display:none;max-height:0;overflow:hidden;mso-hide:all">${escapeHtml(preview)}</div>
<table role="presentation" width="100%" cellpadding="0" cellspacing="0" style="background:#090a08;table-layout:fixed;word-wrap:break-word">
<tr><td align="center" style="padding:36px 16px">
<!--[if mso]><table role="presentation" width="520" cellpadding="0" cellspacing="0"><tr><td><![endif]-->
<table role="presentation" width="100%" cellpadding="0" cellspacing="0" style="max-width:520px;table-layout:fixed">
<tr><td style="padding:0 4px 18px;font:600 26px Grenze,Georgia,serif;color:#f2ebdd">Vellora</td></tr>
<tr><td style="padding:28px 24px;background:#171a14;border:1px solid #2a2e23;border-radius:14px">
<h1 style="margin:0 0 18px;font-size:21px;line-height:1.3;color:#f2ebdd">${escapeHtml(subject)}</h1>
${paragraphs.join('\n')}
<table role="presentation" cellpadding="0" cellspacing="0" style="margin-top:24px">
<tr><td style="background:#a6f01b;border-radius:10px;mso-padding-alt:13px 22px">
<a href="${escapeHtml(link)}" style="display:block;padding:13px 22px;font-size:15px;font-weight:700;color:#090a08;text-decoration:none">${escapeHtml(action.label)}</a>
</td></tr></table>
</td></tr>
<tr><td style="padding:18px 4px;font-size:12px;color:#96928a">
<a href="${escapeHtml(webOrigin)}" style="color:#96928a">${escapeHtml(new URL(webOrigin).host)}</a>${endLink}
</td></tr>
</table>
<!--[if mso]></td></tr></table><![endif]-->
</td></tr></table>
</body>
</html>
`;
  return { text, html };
}
