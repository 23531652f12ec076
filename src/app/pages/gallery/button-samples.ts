import { Component } from '@angular/core';
import { RouterLink } from '@angular/router';
import { Button } from '../../ui/button.ts';
import { IconButton } from '../../ui/icon-button.ts';
import { Menu, MenuItem } from '../../ui/menu.ts';
import { TileAdd } from '../../ui/tile-add.ts';

@Component({
  selector: 'ui-button-samples',
  imports: [Button, IconButton, Menu, MenuItem, RouterLink, TileAdd],
  templateUrl: './button-samples.html',
  styleUrl: './gallery.css',
})
export class ButtonSamples {}
