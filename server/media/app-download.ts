import { existsSync, statSync } from 'node:fs';
import { Hono } from 'hono';
import type { DownloadInfo } from '../../client/shell/records';
import { anybody } from '../accounts/access';
import { settings } from '../core/settings';
import { sendFile } from './send';

const { androidPackage, playStore, appStore } = settings;

/** Where people get the app, beside installing it from their browser. */
export const appDownloadRoutes = new Hono()
  .get('/api/app/download-info', anybody, (c) => {
    const size = existsSync(androidPackage) ? statSync(androidPackage).size : 0;
    return c.json<DownloadInfo>({
      android: {
        playStoreUrl: playStore,
        disponivel: size > 0,
        url: '/baixar/vorale.apk',
        tamanhoMB: size > 0 ? Math.max(1, Math.round(size / 1024 / 1024)) : undefined,
      },
      ios: { appStoreUrl: appStore },
    });
  })

  .get('/baixar/vorale.apk', anybody, (c) => {
    if (!existsSync(androidPackage)) return c.text('O pacote para Android não está neste servidor.', 404);
    const { mtimeMs, size } = statSync(androidPackage);
    c.header('Content-Disposition', 'attachment; filename="Vorale.apk"');
    return sendFile(c, androidPackage, 'application/vnd.android.package-archive', `${mtimeMs}-${size}`);
  });
