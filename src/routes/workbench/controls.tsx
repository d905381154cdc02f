export { ControlsGallery as default } from '@/workbench/controls/ControlsGallery';
