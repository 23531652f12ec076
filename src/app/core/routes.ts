import { inject } from '@angular/core';
import { type ActivatedRouteSnapshot, type RedirectFunction, Router, type Routes } from '@angular/router';
import {
  accountGuard,
  artistAreaGuard,
  clientAreaGuard,
  loginPageGuard,
  nativeHomeGuard,
  nativeHomeMatch,
  sentPageGuard,
  signInDispatchGuard,
  studioAreaGuard,
} from './guards.ts';
import { Environment } from './device/platform.ts';
import {
  STUDIO_HUB_PATH,
  artistRouteData,
  clientRouteData,
  publicRouteData,
  studioRouteData,
} from './navigation/route-data.ts';

/** Redirects an old URL, and keeps its route parameters and query, such as the day of a calendar. */
const movedTo =
  (path: string): RedirectFunction =>
  ({ params, queryParams }) =>
    inject(Router).createUrlTree([path, ...Object.values(params)], { queryParams });

const PUBLIC_ROUTES: Routes = [
  {
    path: '',
    pathMatch: 'full',
    canMatch: [nativeHomeMatch],
    canActivate: [nativeHomeGuard],
    loadComponent: () => import('../pages/website/app-home.ts').then((m) => m.AppHomePage),
    data: publicRouteData('home', 'Home', { header: false, footer: true }),
  },
  {
    // Once the marketplace is open, this page replaces the pre-registration.
    path: Environment.preregistration ? 'demo' : '',
    pathMatch: 'full',
    loadComponent: () => import('../pages/website/demo.ts').then((m) => m.HomePage),
    data: publicRouteData('home', 'Home', { header: false, footer: true }),
  },
  {
    path: '',
    pathMatch: 'full',
    loadComponent: () => import('../pages/website/prereg.ts').then((m) => m.PreRegPage),
    data: publicRouteData('preregistrazione', 'Pre-registrazione tatuatori', { header: false, footer: true }),
  },
  { path: 'demo', pathMatch: 'full', redirectTo: '' },
  {
    path: 'qr',
    loadComponent: () => import('../pages/website/qr.ts').then((m) => m.QrStandPage),
    data: publicRouteData('qr', 'QR fiera', { header: false, bare: true }),
  },
  {
    path: 'artisti',
    loadComponent: () => import('../pages/directory/directory.ts').then((m) => m.DirectoryPage),
    data: publicRouteData('artisti', 'Directory', { header: false }),
  },
  {
    path: 'artisti/:slug',
    loadComponent: () => import('../pages/public-artist/artist.ts').then((m) => m.ArtistPage),
    data: publicRouteData('artista', 'Pagina tatuatore'),
  },
  {
    path: 'stile/:slug',
    loadComponent: () => import('../pages/directory/directory.ts').then((m) => m.DirectoryPage),
    data: publicRouteData('artisti', 'Directory', { header: false, facet: 'style' }),
  },
  {
    path: 'citta/:slug',
    loadComponent: () => import('../pages/directory/directory.ts').then((m) => m.DirectoryPage),
    data: publicRouteData('artisti', 'Directory', { header: false, facet: 'city' }),
  },
  {
    path: 'studi/:slug',
    loadComponent: () => import('../pages/public-studio/studio.ts').then((m) => m.StudioPublicPage),
    data: publicRouteData('studio-pub', 'Pagina studio'),
  },
  {
    path: 'studi/:slug/richiesta',
    loadComponent: () => import('../pages/public-studio/intake.ts').then((m) => m.IntakePage),
    data: publicRouteData('intake', 'Richiesta allo studio', {
      back: '/studi/:slug',
      narrow: true,
      leadsTo: ['brief'],
    }),
  },
  {
    path: 'accedi',
    canActivate: [loginPageGuard],
    loadComponent: () => import('../pages/auth/login.ts').then((m) => m.LoginPage),
    data: publicRouteData('accedi', 'Accesso', { header: false }),
  },
  {
    path: 'accedi/recupera',
    loadComponent: () => import('../pages/auth/mail-pages.ts').then((m) => m.RecoverPage),
    data: publicRouteData('recupera', 'Recupera password', { back: '/accedi', narrow: true }),
  },
  {
    path: 'accedi/nuova-password',
    loadComponent: () => import('../pages/auth/mail-pages.ts').then((m) => m.NewPasswordPage),
    data: publicRouteData('nuovapw', 'Nuova password', { narrow: true }),
  },
  {
    path: 'accedi/conferma-email',
    canActivate: [accountGuard],
    loadComponent: () => import('../pages/auth/mail-pages.ts').then((m) => m.ConfirmEmailPage),
    data: publicRouteData('conferma-email', 'Conferma email', { narrow: true }),
  },
  {
    path: 'accedi/altro-account',
    loadComponent: () => import('../pages/auth/wrong-account.ts').then((m) => m.WrongAccountPage),
    data: publicRouteData('altro-account', 'Cambia account', { narrow: true }),
  },
  { path: 'accedi/smista', canActivate: [signInDispatchGuard], children: [] },
  { path: 'accedi/artista', pathMatch: 'full', redirectTo: movedTo('/accedi') },
  { path: 'accedi/tatuatore', pathMatch: 'full', redirectTo: movedTo('/accedi') },
  {
    path: 'funzioni',
    loadComponent: () => import('../pages/website/features.ts').then((m) => m.FeaturesPage),
    data: publicRouteData('funzioni', 'Funzioni', { header: false, footer: true }),
  },
  {
    path: 'per-artisti',
    loadComponent: () => import('../pages/website/for-artists.ts').then((m) => m.ForArtistsPage),
    data: publicRouteData('per-artisti', 'Per artisti', { header: false, footer: true }),
  },
  {
    path: 'scarica',
    loadComponent: () => import('../pages/website/download.ts').then((m) => m.DownloadPage),
    data: publicRouteData('scarica', 'Scarica', { header: false, footer: true }),
  },
  {
    path: 'link-scaduto',
    loadComponent: () => import('../pages/website/expired-link.ts').then((m) => m.ExpiredLinkPage),
    data: publicRouteData('link-scaduto', 'Link scaduto', { narrow: true }),
  },
  {
    path: 'privacy',
    loadComponent: () => import('../pages/website/legal.ts').then((m) => m.LegalPage),
    data: publicRouteData('legal', 'Privacy', { header: false, footer: true, doc: 'privacy' }),
  },
  {
    path: 'termini',
    loadComponent: () => import('../pages/website/legal.ts').then((m) => m.LegalPage),
    data: publicRouteData('legal', 'Termini', { header: false, footer: true, doc: 'terms' }),
  },
  {
    path: 'consenso/:token',
    loadComponent: () => import('../pages/public-studio/consent.ts').then((m) => m.ConsensoPage),
    data: publicRouteData('consenso', 'Questionario di consenso', { header: false }),
  },
  {
    path: '_ui',
    loadComponent: () => import('../pages/gallery/ui-gallery.ts').then((m) => m.UiGallery),
    data: publicRouteData('_ui', 'UI kit', { header: false, staff: true }),
  },
];

const CLIENT_ROUTES: Routes = [
  { path: '', pathMatch: 'full', redirectTo: 'cerca' },
  {
    path: 'cerca',
    loadComponent: () => import('../pages/client-discovery/pages.ts').then((m) => m.CercaPage),
    data: clientRouteData('cerca', 'Scopri', 'Cerca', { header: false, leadsTo: ['brief'] }),
  },
  {
    path: 'progetti/brief',
    loadComponent: () => import('../pages/client-brief/wizard/brief-wizard.ts').then((m) => m.BriefPage),
    data: clientRouteData('brief', 'Il tuo progetto', 'Progetti', { leadsTo: ['risultati', 'inviato'] }),
  },
  {
    path: 'progetti/inviato',
    canDeactivate: [sentPageGuard],
    loadComponent: () => import('../pages/client-brief/brief-pages.ts').then((m) => m.InviatoPage),
    data: clientRouteData('inviato', 'Progetto inviato', 'Progetti', {
      header: false,
      leadsTo: ['progetti'],
    }),
  },
  {
    path: 'risultati',
    loadComponent: () => import('../pages/client-brief/brief-pages.ts').then((m) => m.RisultatiPage),
    data: clientRouteData('risultati', 'Risultati', 'Progetti', {
      back: '/app/progetti/brief',
      leadsTo: ['inviato'],
    }),
  },
  {
    path: 'progetti',
    loadComponent: () => import('../pages/client-brief/project-pages.ts').then((m) => m.ProgettiPage),
    data: clientRouteData('progetti', 'I miei progetti', 'Progetti', { access: 'projects' }),
  },
  {
    path: 'progetti/:token',
    loadComponent: () => import('../pages/client-brief/project-pages.ts').then((m) => m.ProgettoPage),
    data: clientRouteData('progetto', 'Dettaglio progetto', 'Progetti', {
      access: 'token',
      back: '/app/progetti',
    }),
  },
  {
    path: 'progetti/:token/:artista',
    loadComponent: () => import('../pages/client-brief/project-pages.ts').then((m) => m.ThreadPage),
    data: clientRouteData('thread', 'Conversazione', 'Progetti', {
      access: 'token',
      back: '/app/progetti/:token',
    }),
  },
  {
    path: 'appuntamenti',
    loadComponent: () => import('../pages/client-account/pages.ts').then((m) => m.AppuntamentiPage),
    data: clientRouteData('appuntamenti', 'I miei appuntamenti', 'Agenda', { access: 'account' }),
  },
  {
    path: 'cerca-artista',
    loadComponent: () => import('../pages/client-discovery/pages.ts').then((m) => m.CercaArtistaPage),
    data: clientRouteData('cerca-artista', 'Cerca per nome', 'Cerca', { back: '/app/cerca' }),
  },
  {
    path: 'walk-in',
    loadComponent: () => import('../pages/client-discovery/pages.ts').then((m) => m.WalkinPage),
    data: clientRouteData('walkin', 'Walk-in vicino a me', 'Cerca', { back: '/app/cerca' }),
  },
  {
    path: 'guest-spot',
    loadComponent: () => import('../pages/client-discovery/pages.ts').then((m) => m.GuestPage),
    data: clientRouteData('guest', 'Guest spot', 'Cerca', { back: '/app/cerca' }),
  },
  {
    path: 'convention',
    loadComponent: () => import('../pages/client-discovery/pages.ts').then((m) => m.ConventionPage),
    data: clientRouteData('convention', 'Convention', 'Cerca', { back: '/app/cerca' }),
  },
  {
    path: 'flash',
    loadComponent: () => import('../pages/client-discovery/pages.ts').then((m) => m.FlashPage),
    data: clientRouteData('flash', 'Flash', 'Cerca', { back: '/app/cerca' }),
  },
  {
    path: 'wanted',
    loadComponent: () => import('../pages/client-discovery/pages.ts').then((m) => m.WantedPage),
    data: clientRouteData('wanted', 'Wanted', 'Cerca', { back: '/app/cerca' }),
  },
  {
    path: 'avvisi',
    loadComponent: () => import('../pages/client-account/pages.ts').then((m) => m.AvvisiPage),
    data: clientRouteData('avvisi', 'Avvisi', 'Avvisi', { access: 'alertLink' }),
  },
  {
    path: 'account',
    loadComponent: () => import('../pages/client-account/pages.ts').then((m) => m.AccountPage),
    data: clientRouteData('account', 'Account', undefined, { access: 'account' }),
  },
  { path: 'richieste', pathMatch: 'full', redirectTo: 'progetti' },
  { path: 'studio', pathMatch: 'full', redirectTo: movedTo('/artista') },
  { path: 'studio/richieste', pathMatch: 'full', redirectTo: movedTo('/artista/richieste') },
  { path: 'studio/richieste/:id', pathMatch: 'full', redirectTo: movedTo('/artista/richieste') },
  { path: 'studio/profilo', pathMatch: 'full', redirectTo: movedTo('/artista/profilo') },
];

const ARTIST_ROUTES: Routes = [
  {
    path: '',
    pathMatch: 'full',
    loadComponent: () => import('../pages/artist-requests/pages.ts').then((m) => m.ArtistTodayPage),
    data: artistRouteData('a-oggi', 'Oggi', 'Oggi', { header: false }),
  },
  {
    path: 'benvenuto',
    loadComponent: () =>
      import('../pages/artist-profile/welcome/welcome.ts').then((m) => m.ArtistWelcomePage),
    data: artistRouteData('a-benvenuto', 'Primo avvio', undefined, { tabs: false }),
  },
  {
    path: 'richieste',
    loadComponent: () => import('../pages/artist-requests/pages.ts').then((m) => m.ArtistRequestsPage),
    data: artistRouteData('a-richieste', 'Richieste', 'Richieste'),
  },
  {
    path: 'richieste/:id',
    loadComponent: () => import('../pages/artist-requests/pages.ts').then((m) => m.ArtistRequestPage),
    data: artistRouteData('a-richiesta', 'Dettaglio richiesta', 'Richieste', { back: '/artista/richieste' }),
  },
  {
    path: 'richieste/:id/conversazione',
    loadComponent: () => import('../pages/artist-requests/pages.ts').then((m) => m.ArtistThreadPage),
    data: artistRouteData('a-conversazione', 'Conversazione', 'Richieste', {
      back: '/artista/richieste/:id',
    }),
  },
  {
    path: 'calendario',
    loadComponent: () => import('../pages/artist-calendar/calendar.ts').then((m) => m.ArtistCalendarPage),
    data: artistRouteData('a-calendario', 'Calendario', 'Calendario'),
  },
  {
    path: 'lavori',
    loadComponent: () => import('../pages/artist-work/work/work.ts').then((m) => m.ArtistWorkPage),
    data: artistRouteData('a-lavori', 'Lavori', 'Lavori'),
  },
  {
    path: 'profilo',
    loadComponent: () =>
      import('../pages/artist-profile/overview/overview.ts').then((m) => m.ArtistProfilePage),
    data: artistRouteData('a-profilo', 'Profilo', 'Profilo'),
  },
  {
    path: 'profilo/modifica',
    loadComponent: () => import('../pages/artist-profile/editor/editor.ts').then((m) => m.ArtistEditPage),
    data: artistRouteData('a-modifica', 'Modifica profilo', 'Profilo', { back: '/artista/profilo' }),
  },
  {
    path: 'wanted',
    loadComponent: () => import('../pages/artist-profile/wanted/wanted.ts').then((m) => m.ArtistWantedPage),
    data: artistRouteData('a-wanted', 'I miei Wanted', 'Profilo', { back: '/artista/profilo' }),
  },
  {
    path: 'lista-attesa',
    loadComponent: () =>
      import('../pages/artist-profile/waiting/waiting.ts').then((m) => m.ArtistWaitlistPage),
    data: artistRouteData('a-lista-attesa', 'Lista d’attesa', 'Profilo', { back: '/artista/profilo' }),
  },
  {
    // One route for the list of settings groups and for each group, so that the page stays open when the user
    // switches between groups.
    matcher: (segments) => {
      const [first, gruppo, ...more] = segments;
      if (first?.path !== 'impostazioni' || more.length) return null;
      return { consumed: segments, ...(gruppo && { posParams: { gruppo } }) };
    },
    loadComponent: () =>
      import('../pages/artist-settings/settings/settings-page.ts').then((m) => m.ArtistSettingsPage),
    data: artistRouteData('a-impostazioni', 'Impostazioni', 'Profilo', { staysOpen: true }),
    resolve: {
      back: ({ params }: ActivatedRouteSnapshot) =>
        params['gruppo'] ? '/artista/impostazioni' : '/artista/profilo',
    },
  },
  { path: 'oggi', pathMatch: 'full', redirectTo: movedTo('/artista') },
  { path: 'oggi/richieste/:id', pathMatch: 'full', redirectTo: movedTo('/artista/richieste') },
  { path: 'agenda', pathMatch: 'full', redirectTo: movedTo('/artista/calendario') },
];

/** Fixed paths come first, because `:id` would match them too. */
const STUDIO_ROUTES: Routes = [
  {
    path: '',
    pathMatch: 'full',
    loadComponent: () => import('../pages/studio/picker/picker.ts').then((m) => m.StudioPickerPage),
    data: studioRouteData('s-scelta', 'Selettore studio', undefined, { tabs: false }),
  },
  {
    path: 'nuovo',
    loadComponent: () => import('../pages/studio/creation/creation.ts').then((m) => m.StudioCreatePage),
    data: studioRouteData('s-nuovo', 'Crea studio', undefined, { tabs: false }),
  },
  { path: 'calendario', pathMatch: 'full', redirectTo: movedTo('/artista/calendario') },
  {
    path: ':id',
    pathMatch: 'full',
    loadComponent: () => import('../pages/studio/today/today.ts').then((m) => m.StudioTodayPage),
    data: studioRouteData('s-oggi', 'Oggi', 'Oggi', { header: false }),
  },
  {
    path: ':id/richieste',
    loadComponent: () => import('../pages/studio/requests/requests.ts').then((m) => m.StudioRequestsPage),
    data: studioRouteData('s-richieste', 'Richieste', 'Richieste', { gate: 'requests' }),
  },
  {
    path: ':id/richieste/:requestId',
    loadComponent: () => import('../pages/studio/requests/request.ts').then((m) => m.StudioRequestPage),
    data: studioRouteData('s-richiesta', 'Dettaglio richiesta', 'Richieste', {
      gate: 'requests',
      back: '/studio/:id/richieste',
    }),
  },
  {
    path: ':id/agenda',
    loadComponent: () => import('../pages/studio/agenda/agenda.ts').then((m) => m.StudioAgendaPage),
    data: studioRouteData('s-agenda', 'Agenda condivisa', 'Agenda', { gate: 'calendar' }),
  },
  {
    path: ':id/studio',
    loadComponent: () => import('../pages/studio/hub/hub.ts').then((m) => m.StudioHubPage),
    data: studioRouteData('s-hub', 'Studio', 'Studio', { gate: 'hub' }),
  },
  {
    path: ':id/team',
    loadComponent: () => import('../pages/studio/team/pages.ts').then((m) => m.StudioTeamPage),
    data: studioRouteData('s-team', 'Team', 'Studio', { gate: 'team', back: STUDIO_HUB_PATH }),
  },
  {
    path: ':id/team/:memberId',
    loadComponent: () => import('../pages/studio/team/pages.ts').then((m) => m.StudioMemberPage),
    data: studioRouteData('s-membro', 'Scheda membro', 'Studio', { gate: 'team', back: '/studio/:id/team' }),
  },
  {
    path: ':id/postazioni',
    loadComponent: () => import('../pages/studio/guest-pages.ts').then((m) => m.StudioStationsPage),
    data: studioRouteData('s-postazioni', 'Postazioni', 'Studio', {
      gate: 'stations',
      back: STUDIO_HUB_PATH,
    }),
  },
  {
    path: ':id/guest',
    loadComponent: () => import('../pages/studio/guest-pages.ts').then((m) => m.StudioGuestsPage),
    data: studioRouteData('s-guest', 'Guest', 'Studio', { gate: 'guests', back: STUDIO_HUB_PATH }),
  },
  {
    path: ':id/banco',
    loadComponent: () => import('../pages/studio/banco/banco.ts').then((m) => m.StudioCounterPage),
    data: studioRouteData('s-banco', 'Walk-in al bancone', 'Oggi', { gate: 'banco', back: STUDIO_HUB_PATH }),
  },
  {
    path: ':id/consensi',
    loadComponent: () => import('../pages/studio/consents/consents.ts').then((m) => m.StudioConsentsPage),
    data: studioRouteData('s-consensi', 'Consensi', 'Oggi', { gate: 'consensi', back: STUDIO_HUB_PATH }),
  },
  {
    path: ':id/profilo',
    loadComponent: () => import('../pages/studio/profile/profile.ts').then((m) => m.StudioProfilePage),
    data: studioRouteData('s-profilo', 'Profilo pubblico', 'Profilo', { gate: 'profile' }),
  },
  {
    path: ':id/impostazioni',
    loadComponent: () => import('../pages/studio/settings/settings.ts').then((m) => m.StudioSettingsPage),
    data: studioRouteData('s-impostazioni', 'Impostazioni studio', 'Studio', {
      gate: 'settings',
      back: STUDIO_HUB_PATH,
    }),
  },
];

/** Every path of the app. The first route that matches wins. */
export const ROUTES: Routes = [
  ...PUBLIC_ROUTES,
  { path: 'app', canActivateChild: [clientAreaGuard], children: CLIENT_ROUTES },
  { path: 'artista', canActivateChild: [artistAreaGuard], children: ARTIST_ROUTES },
  { path: 'studio', canActivateChild: [studioAreaGuard], children: STUDIO_ROUTES },
  {
    path: 'admin/rivendicazioni',
    loadComponent: () => import('../pages/staff/claims.ts').then((m) => m.AdminClaimsPage),
    data: publicRouteData('admin-rivendicazioni', 'Rivendicazioni', { narrow: true, staff: true }),
  },
  {
    path: 'admin/preregistrazioni',
    loadComponent: () => import('../pages/staff/preregistrations.ts').then((m) => m.AdminPreRegPage),
    data: publicRouteData('admin-preregistrazioni', 'Pre-registrazioni', { narrow: true, staff: true }),
  },
  {
    path: '**',
    loadComponent: () => import('../pages/website/not-found.ts').then((m) => m.NotFoundPage),
    data: publicRouteData('404', 'Pagina non trovata', { header: false }),
  },
];
